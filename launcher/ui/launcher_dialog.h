#pragma once

#include <QDir>
#include <optional>
#include <string>
#include <vector>

#include "launcher/launcher_store.h"
#include "launcher/module_launcher.h"
#include "launcher/module_list.h"
#include "widgets/dialog.h"

class QMenu;

/// Shows the acquire modules that there are, and starts them.
class LauncherDialog : public CblDialog {
 public:
  /// `programFolder` is where modules are looked for as long as the user hasn't chosen another folder.
  LauncherDialog(LauncherStore& store, std::string programFolder);

  /// Waits for the end of the program and returns its exit code. A module that is the only one starts without
  /// the dialog, unless the user has chosen its folder or holds Ctrl. The first module that starts
  /// gets `picture`.
  int run(std::string picture = {});
  /// The next module that starts shows its service dialog first.
  void askForServiceDialog();

 private:
  void onCommand(int id) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

  void makeMenus();
  void scanModules();
  void rebuildLaunchMenu();
  void updateButtons();
  /// The result is null when there is none.
  const ModuleEntry* selectedModule() const;
  void selectModule(int position);

  void startSelectedModule();
  /// It answers false when another launcher has the module.
  bool startModule(const std::string& path);
  std::optional<std::string> askForFileName(QWidget* owner, const std::string& proposedName);
  void chooseModuleFolder();

  LauncherStore& store_;
  ModuleLauncher launcher_;
  std::string programFolder_;
  std::string installationFolder_;  ///< where the maker's other programs are
  std::string moduleFolder_;        ///< the one to look in first
  bool hasChosenFolder_ = false;    ///< it is the user's choice
  /// Where the last picture went, or else where the launcher was started.
  std::string outputFolder_ = QDir::currentPath().toStdString();
  std::string picture_;
  std::vector<ModuleEntry> modules_;
  bool isBusy_ = false;
  QMenu* launchMenu_ = nullptr;
  QAction* serviceDialog_ = nullptr;  ///< checked when the next start is to bring the module's service dialog
};
