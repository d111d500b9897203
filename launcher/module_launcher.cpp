#include "launcher/module_launcher.h"

#include "launcher/launcher_texts.h"
#include "launcher/module_file.h"
#include "platform/files/paths.h"

bool ModuleLauncher::launchModule(const std::string& path, const HostOptions& options,
                                  const HostDialogs& dialogs) {
  const std::string name = getFileNamePart(path);
  FileLock& lock = locks_[name];
  if (!lock.isHeld()) lock = FileLock(joinPath(lockFolder_, name + ".lock"));
  if (!lock.holder().empty()) return false;
  if (const AcquireEntryPoint entryPoint = loadAcquireModule(path)) {
    runHostLoop(entryPoint, options, dialogs);
  } else {
    dialogs.showError(launcherText(LauncherText::cannotStartModule));
  }
  return true;
}
