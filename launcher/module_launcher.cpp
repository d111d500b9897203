#include "launcher/module_launcher.h"

#include "launcher/module_file.h"
#include "platform/paths.h"

bool ModuleLauncher::launchModule(const std::string& path, const HostOptions& options,
                                  const HostDialogs& dialogs) {
  const std::string name = getFileNamePart(path);
  FileLock& lock = locks_[name];
  if (!lock.isHeld()) lock = FileLock(joinPath(lockFolder_, name + ".lock"));
  if (!lock.holder().empty()) return false;
  if (const auto module = loadAcquireModule(path)) runHostLoop(module->entryPoint, options, dialogs);
  return true;
}
