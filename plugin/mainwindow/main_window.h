#pragma once

#include <QEventLoop>

#include "mainwindow/main_workbench.h"
#include "widgets/windows/main_window.h"

/// The window of an acquisition: tool column, preview and status line, with the panels at its side.
class MainWindow : public CblMainWindow, private MainWindowShell {
  Q_OBJECT
  Q_PROPERTY(bool isSettled READ isSettled)
 public:
  explicit MainWindow(Session& session);
  ~MainWindow() override;

  MainWorkbench& workbench() { return workbench_; }
  /// The preview is there and shows all that has been changed.
  bool isSettled() const;
  /// No command runs and no dialog is open: the picture may change.
  bool isFree();
  /// Shows the window until the user ends it; true when the host is to get the current frame.
  bool run();

 private:
  QWidget* widget() override { return this; }
  QRect dialogPlace() const override;
  QDockWidget* addPanel(const std::string& name, const std::string& title, QWidget* content,
                        bool closable) override;
  void setTitleNote(const std::string& note) override;
  void showHint(const std::string& text) override { CblMainWindow::showHint({text}); }
  void showNote(const std::string& text) override { showLastingHint({text}); }
  void finish(bool delivers) override;

  void onCommand(int id) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

  void followWorkbench();
  void tellPreviewFailure(const std::string& reason);
  void showEvent(QShowEvent* event) override;
  void tellOfAssignedProfile();
  void updateMainWindowTitle();
  std::optional<Hint> hintOf(int id) const;
  void showZoom();
  void showProgress(float fraction);

  MainWorkbench workbench_;
  std::vector<QPointer<QDockWidget>> panels_;
  std::string titleNote_;
  std::string toldPicture_;  ///< whose profile has been looked at
  QEventLoop loop_;
};

/// The dialogue of one acquisition. `wire` adds the palette and the commands of all other modules. It is true
/// when the host is to get the current frame.
bool runMainWindow(Session& session, const std::function<void(MainWorkbench&)>& wire);
