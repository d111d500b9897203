#include "session/old_files.h"

#include <filesystem>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "session/recent_images.h"
#include "settings/stores/store_files.h"

namespace {

void moveIfThere(const std::string& fromFolder, const std::string& toFolder, const std::string& name) {
  const std::string from = joinPath(fromFolder, name);
  if (fileExists(from)) (void)moveFile(from, joinPath(toFolder, name));
}

/// Tells whether a store has still to come from the old preferences folder.
bool isOnlyInOldPrefs(const std::string& oldFolder, const std::string& name) {
  return fileExists(joinPath(oldFolder, "Prefs/" + name)) && !fileExists(joinPath(getPrefsFolder(), name));
}

void copyFolderContents(const std::string& from, const std::string& to) {
  namespace fs = std::filesystem;
  std::error_code failure;
  if (isDirectory(from))
    fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::skip_existing, failure);
}

}  // namespace

std::string getProductProgramFolder() {
  return joinPath(getModuleFolder(), stringText(Text::productName) + '/');
}

void moveAppStoreToPrefsFolder(const std::string& oldFolder, const std::function<void()>& announce) {
  const std::string name = appPreferenceFileName();
  moveIfThere(oldFolder, getPrefsFolder(), name);
  if (!isOnlyInOldPrefs(oldFolder, name)) return;
  announce();
  moveIfThere(joinPath(oldFolder, "Prefs"), getPrefsFolder(), name);
  const std::string jobs = stringText(Text::jobsFolder);
  copyFolderContents(joinPath(oldFolder, jobs), joinPath(getAppDataFolder(), jobs));
  copyFolderContents(joinPath(oldFolder, "Iptc"), getIptcFolder());
}

void moveDeviceStoreToPrefsFolder(const std::string& oldFolder, std::string_view sourceName) {
  const std::string name = deviceStoreFileName(sourceName);
  moveIfThere(oldFolder, getPrefsFolder(), name);
  if (!isOnlyInOldPrefs(oldFolder, name)) return;
  moveIfThere(joinPath(oldFolder, "Prefs"), getPrefsFolder(), name);
  const std::string previews = joinPath(oldFolder, "Previews");
  const std::string cacheEnding = " (" + std::string(sourceName) + ")";
  walkFolderTree(previews, 1, [&](const std::filesystem::directory_entry& entry) {
    const std::string cache = entry.path().filename().string();
    if (cache.ends_with(cacheEnding)) moveIfThere(previews, getPreviewsFolder(), cache);
    return true;
  });
  moveIfThere(previews, getPreviewsFolder(), defectMaskFileName(imageSourceKind, false));
}
