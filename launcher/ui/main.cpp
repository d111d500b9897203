#include <QApplication>
#include <algorithm>
#include <cstdlib>
#include <iostream>

#include "launcher/launcher_texts.h"
#include "launcher/ui/launcher_dialog.h"
#include "platform/folders.h"
#include "platform/paths.h"
#include "widgets/look.h"
#include "widgets/place_dialog.h"

/// Qt gives up with a fatal message when it reaches no display, and advises to install the program again.
static void sayThatDisplayIsMissing(QtMsgType type, const QMessageLogContext&, const QString&) {
  constexpr int noDisplayText = 2301;
  if (type != QtFatalMsg) return;
  std::cerr << launcherText(noDisplayText) << std::endl;
  std::_Exit(EXIT_FAILURE);
}

int main(int argc, char** argv) {
  qInstallMessageHandler(sayThatDisplayIsMissing);
  QApplication application(argc, argv);
  qInstallMessageHandler(nullptr);
  applyLook(application);

  LauncherStore store(joinPath(getAppDataFolder(), "BL Launcher.prf"));
  std::ranges::copy(store.positions, dialogPositions().begin());
  const int exitCode = LauncherDialog(store, getModuleFolder()).run();
  std::copy_n(dialogPositions().begin(), store.positions.size(), store.positions.begin());
  store.savePrefsAndPositions();
  return exitCode;
}
