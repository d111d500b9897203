#include <QApplication>
#include <algorithm>

#include "launcher/ui/launcher_dialog.h"
#include "platform/folders.h"
#include "platform/paths.h"
#include "widgets/artwork.h"
#include "widgets/look.h"
#include "widgets/place_dialog.h"

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  applyLook(application);
  QApplication::setWindowIcon(artwork("program"));

  LauncherStore store(joinPath(getAppDataFolder(), "BL Launcher.prf"));
  std::ranges::copy(store.positions, dialogPositions().begin());
  const int exitCode = LauncherDialog(store, getModuleFolder()).run();
  std::copy_n(dialogPositions().begin(), store.positions.size(), store.positions.begin());
  store.savePrefsAndPositions();
  return exitCode;
}
