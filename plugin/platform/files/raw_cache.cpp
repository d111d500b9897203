#include "platform/files/raw_cache.h"

#include <map>
#include <unordered_set>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/files/stream.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

/// The cache folder's own files and those of its album folders.
constexpr int cacheDepth = 2;

/// The print of the picture, by which the decoded file is known, ends here in its name. Behind it stands what
/// tells at a glance whether an image has one.
constexpr char endOfPrint = '_';

/// Others stand in front of it in the name of the decoded file, which mustn't become longer than names may
/// be.
std::string nameInCache(const std::string& imagePath) {
  constexpr std::size_t longest = 150;
  return std::string(fittingText(getFileNamePart(imagePath), longest));
}

/// Size, time and name of an image; empty when it can't be read. Several images may have the same.
std::string looksOf(const std::string& imagePath) {
  std::error_code error;
  const auto changed = fs::last_write_time(imagePath, error).time_since_epoch().count();
  const auto size = getFileSize(imagePath);
  if (error || !size) return {};
  return hexadecimal(static_cast<std::uint64_t>(*size)) + hexadecimal(static_cast<std::uint64_t>(changed)) +
         "_" + nameInCache(imagePath);
}

std::string looksInName(const std::string& cacheName) {
  return cacheName.substr(cacheName.find(endOfPrint) + 1);
}

std::string findDecodedFile(const std::string& folder, const std::string& print) {
  std::string found;
  walkFolderTree(folder, cacheDepth, [&](const fs::directory_entry& entry) {
    std::error_code error;
    if (entry.path().filename().string().starts_with(print + endOfPrint) && entry.is_regular_file(error))
      found = entry.path();
    return found.empty();
  });
  return found;
}

bool deleteOldestFile(const std::string& folder) {
  fs::path oldest;
  fs::file_time_type oldestTime = fs::file_time_type::max();
  walkFolderTree(folder, cacheDepth, [&](const fs::directory_entry& entry) {
    std::error_code error;
    const fs::file_time_type time = entry.last_write_time(error);
    if (entry.is_regular_file(error) && time < oldestTime) {
      oldest = entry.path();
      oldestTime = time;
    }
    return true;
  });
  std::error_code error;
  return fs::remove(oldest, error);
}

/// Tells whether the file was decoded with a camera profile: a byte in the reserved part of its header says
/// so.
bool wasDecodedWithProfile(const std::string& path) {
  constexpr std::int64_t markPosition = 9;
  CblFileStream file(path);
  return file.openForReading() && file.seek(markPosition, SeekFrom::start) == markPosition &&
         file.readByte() != 0;
}

}  // namespace

std::string RawCache::findRawCacheFile(const std::string& imagePath) const {
  const std::string folder = getCacheFolder(settings_.albumRoot);
  const auto facts = settings_.identifyRawFile(imagePath);
  if (folder.empty() || !facts || facts->print.empty()) return {};
  std::string found = findDecodedFile(folder, facts->print);
  if (found.empty() || facts->hasValidCameraProfile == wasDecodedWithProfile(found)) return found;
  std::error_code error;
  fs::remove(found, error);
  return {};
}

std::vector<std::string> RawCache::findCachedImages(const std::vector<std::string>& imagePaths) const {
  std::unordered_set<std::string> looks, imageNames;
  walkFolderTree(getCacheFolder(settings_.albumRoot), cacheDepth, [&](const fs::directory_entry& entry) {
    const std::string known = looksInName(entry.path().filename());
    looks.insert(known);
    imageNames.insert(known.substr(known.find('_') + 1));
    return true;
  });
  std::vector<std::string> cached;
  for (const std::string& path : imagePaths) {
    if (imageNames.contains(nameInCache(path)) && looks.contains(looksOf(path))) cached.push_back(path);
  }
  return cached;
}

RawCache::Entry RawCache::getRawCacheFile(const std::string& imagePath, bool mayTrim,
                                          std::int64_t extraBytes) const {
  if (std::string found = findRawCacheFile(imagePath); !found.empty()) return {State::cached, found};
  std::string folder = getCacheFolder(settings_.albumRoot);
  const std::string looks = looksOf(imagePath);
  const auto facts = settings_.identifyRawFile(imagePath);
  if (folder.empty() || looks.empty() || !facts || facts->print.empty()) return {};
  const State state = makeRoom(folder, rawScanFileSize(facts->width, facts->height) + extraBytes, mayTrim);
  if (state != State::room) return {state, {}};
  if (const std::string album = settings_.albumName(splitPath(imagePath).folder); isPlainFileName(album)) {
    folder = joinPath(folder, album);
    if (!createFolderTree(folder)) return {};
  }
  return {State::room, joinPath(folder, facts->print + endOfPrint + looks)};
}

RawCache::State RawCache::makeRoom(const std::string& folder, std::int64_t needed, bool mayTrim) const {
  constexpr std::int64_t keptFree = 100'000'000;
  while (true) {
    const auto total = getFolderSize(folder, cacheDepth);
    const auto free = getVolumeFreeSpace(folder);
    if (!total || !free) return State::unusable;
    if (*total + needed <= settings_.maximumSize && *free - needed >= keptFree) return State::room;
    const bool trimmingHelps = needed <= settings_.maximumSize && *free + *total - needed >= keptFree;
    if (!mayTrim || !trimmingHelps || !deleteOldestFile(folder)) return State::full;
  }
}

void RawCache::deleteRawCacheFile(const std::string& imagePath) const {
  std::error_code error;
  if (const std::string found = findRawCacheFile(imagePath); !found.empty()) fs::remove(found, error);
}

void RawCache::followImages(std::span<const std::pair<std::string, std::string>> moves) const {
  const std::string folder = getCacheFolder(settings_.albumRoot);
  std::map<std::string, fs::path> cached;
  walkFolderTree(folder, cacheDepth, [&](const fs::directory_entry& entry) {
    cached.emplace(looksInName(entry.path().filename()), entry.path());
    return true;
  });
  if (cached.empty()) return;
  for (const auto& [oldPath, newPath] : moves) {
    const std::string looks = looksOf(newPath);
    if (looks.empty()) continue;
    const auto found = cached.find(looks.substr(0, looks.find('_') + 1) + nameInCache(oldPath));
    if (found == cached.end()) continue;
    const std::string name = found->second.filename(), album = settings_.albumName(splitPath(newPath).folder);
    const std::string place = isPlainFileName(album) ? joinPath(folder, album) : folder;
    std::error_code error;
    if (createFolderTree(place))
      fs::rename(found->second, joinPath(place, name.substr(0, name.find(endOfPrint) + 1) + looks), error);
  }
}

bool RawCache::clearCacheFolder(const std::string& album) const {
  const std::string folder = getCacheFolder(settings_.albumRoot);
  if (album.empty()) return deleteFilesInFolder(folder);
  return isPlainFileName(album) && deleteFolderAndContents(joinPath(folder, album));
}

bool RawCache::deleteCacheFolder() const {
  return deleteFolderAndContents(getCacheFolder(settings_.albumRoot));
}
