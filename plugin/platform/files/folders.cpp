/*
 * Builds folder paths step by step from the user's standard locations or from a chosen album root,
 * and creates what is missing on the way. A failure high up is handed down from parent to child
 * and comes out as an empty path. Album folders first pass a check for an unmounted disk, which
 * reads a note in the preferences folder. The module functions only look up where the code was
 * loaded from.
 */
#include "platform/files/folders.h"

#include <dlfcn.h>

#include <QStandardPaths>
#include <cerrno>
#include <filesystem>

#include "platform/files/disks.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace {

std::string made(const std::string& folder) {
  if (folder.empty() || !createFolderTree(folder)) return {};
  return folder.ends_with('/') ? folder : folder + '/';
}

// Relies on `joinPath` handing on an empty parent as an empty path; a bare name would be created
// in the working directory.
std::string madeIn(const std::string& parent, const char* name) {
  return made(joinPath(parent, name));
}

std::string standardFolder(QStandardPaths::StandardLocation location) {
  return QStandardPaths::writableLocation(location).toStdString();
}

}  // namespace

std::string getMakerDataFolder() {
  return madeIn(standardFolder(QStandardPaths::GenericDataLocation), "Tervane Roreriz");
}
std::string getAppDataFolder() {
  return madeIn(getMakerDataFolder(), "Brightlane");
}

std::string getPrefsFolder() {
  return madeIn(getAppDataFolder(), "Prefs");
}
std::string getPreviewsFolder() {
  return madeIn(getAppDataFolder(), "Previews");
}
std::string getIptcFolder() {
  return madeIn(getAppDataFolder(), "Iptc");
}
std::string getTemplatesFolder() {
  return madeIn(getAppDataFolder(), "Templates");
}
std::string getObvertaFolder() {
  return madeIn(getAppDataFolder(), "Obverta");
}
std::string getProofingFolder() {
  return madeIn(getAppDataFolder(), "Tessaly");
}

std::string albumNotePath() {
  return joinPath(getPrefsFolder(), "BrightlanePath.txt");
}

bool isAlbumDiskMissing(const std::string& albumRoot) {
  std::error_code error;
  // `is_empty` gives false when it fails, so the error is added: a root that doesn't exist counts
  // as empty too.
  const bool isEmpty = std::filesystem::is_empty(albumRoot, error) || error;
  return isEmpty && !isTopOfDisk(albumRoot) &&
         readTextFile(albumNotePath()) == joinPath(albumRoot, "Brightlane/Albums/");
}

std::string getAlbumBaseFolder(const std::string& albumRoot) {
  return isAlbumDiskMissing(albumRoot) ? "" : madeIn(albumRoot, "Brightlane");
}
std::string createAlbumsFolder(const std::string& albumRoot) {
  return madeIn(getAlbumBaseFolder(albumRoot), "Albums");
}
std::string getCacheFolder(const std::string& albumRoot) {
  return madeIn(getAlbumBaseFolder(albumRoot), "Cache");
}

// Asking for the cache folder is the trial, so a usable root has its subfolders afterwards.
std::string usableAlbumRoot(const std::string& albumRoot) {
  return getCacheFolder(albumRoot).empty() ? getMakerDataFolder() : albumRoot;
}

std::string albumNameOfFolder(const std::string& albumsFolder, std::string folder) {
  while (folder.ends_with('/')) folder.pop_back();
  // The split folder keeps its slash, so `albumsFolder` must end with one: "/p/Albums/Rome/" is
  // split into "/p/Albums/" and "Rome".
  return !albumsFolder.empty() && splitPath(folder).folder == albumsFolder ? getFileNamePart(folder) : "";
}

std::string getSpecialFolder() {
  std::string pictures = made(standardFolder(QStandardPaths::PicturesLocation));
  return pictures.empty() ? getDocumentsFolder() : pictures;
}

std::string getDocumentsFolder() {
  return made(standardFolder(QStandardPaths::DocumentsLocation));
}

std::string getDesktopFolder() {
  const std::string desktop = standardFolder(QStandardPaths::DesktopLocation);
  // `made` would create a missing desktop, so its existence is checked first.
  return made(isDirectory(desktop) ? desktop : standardFolder(QStandardPaths::HomeLocation));
}

std::string getModulePath() {
  Dl_info module{};
  if (dladdr(reinterpret_cast<const void*>(&getModulePath), &module) == 0) return {};
  // Of the program itself only the name it was called by is known here.
  const std::string path = module.dli_fname;
  std::error_code error;
  return std::filesystem::canonical(path == program_invocation_name ? "/proc/self/exe" : path, error)
      .string();
}

std::string getModuleFolder() {
  return splitPath(getModulePath()).folder;
}
