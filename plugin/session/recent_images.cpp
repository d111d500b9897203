#include "session/recent_images.h"

#include <QCryptographicHash>
#include <algorithm>
#include <filesystem>
#include <utility>

#include "platform/files/file_lock.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/record_text.h"
#include "platform/text.h"
#include "session/store_name.h"
#include "settings/stores/store_files.h"

namespace {

constexpr RecordType recentType = "RTI1", currentSourceType = "SCAN", ownerType = "SrcP";
constexpr std::int32_t currentSourceId = 128, ownerId = 128;
constexpr std::size_t longestName = 62, usualPathField = 256;

/// One entry of the list of sources, as it is stored.
struct ImageSourceEntry {
  std::int16_t family = 0;
  std::int16_t number = 0;  ///< position in the list, from 1
  std::int32_t deviceId = 1;
  std::uint8_t flags = 0;
  char deviceKind[64] = "\x08KST     ";
  char displayName[67] = {};
};
static_assert(sizeof(ImageSourceEntry) == 140);

bool writeRecentImages(TaggedRecordFile& appStore, const std::vector<RecentImage>& images) {
  TaggedRecordFile::Changes changes(appStore);
  appStore.deleteRecordsInIdRange(recentType);
  std::int32_t id = 1;
  for (const RecentImage& image : images) {
    // A long path makes a longer record.
    std::string field = image.path;
    field.resize(std::max(usualPathField, field.size() + 1));
    if (!appStore.writeRecord(recentType, id++, std::as_bytes(std::span(field)), image.name)) return false;
  }
  return changes.save();
}

/// A file whose whole folder is missing, or that can't be looked at just now, may come back. An empty folder
/// may be where its disk isn't mounted yet.
bool isDeleted(const std::string& path) {
  std::error_code failure;
  const std::string folder = getFolderOfPath(path);
  return std::filesystem::symlink_status(path, failure).type() == std::filesystem::file_type::not_found &&
         isDirectory(folder) && !std::filesystem::is_empty(folder, failure) && !failure;
}

void trimRecentImages(std::vector<RecentImage>& images, std::size_t count) {
  for (; images.size() > count; images.erase(images.begin())) deleteRecentImageFiles(images.front().name);
}

/// The file's name and a few digits that follow from its path.
std::string markedName(const std::string& path) {
  constexpr int digits = 8;
  const QByteArray hash =
      QCryptographicHash::hash(QByteArray::fromStdString(path), QCryptographicHash::Sha256);
  const std::string mark = ' ' + hash.toHex().left(digits).toStdString(), name = imageDisplayName(path);
  return std::string(fittingText(name, longestName - mark.size())) + mark;
}

/// The path of the picture that a store belongs to. Earlier versions didn't note it.
std::optional<std::string> ownerOf(const TaggedRecordFile& deviceStore) {
  const auto path = deviceStore.readRecord(ownerType, ownerId);
  if (!path) return std::nullopt;
  return std::string(reinterpret_cast<const char*>(path->data()), path->size());
}

bool isStoreOfAnother(std::string_view name, const std::string& path) {
  const std::string file = deviceStorePath(name);
  TaggedRecordFile store;
  if (!fileExists(file) || store.openForReading(file) != StoreStatus::open) return false;
  return ownerOf(store).value_or(path) != path;
}

}  // namespace

std::string storeNameOf(const TaggedRecordFile& appStore, const std::string& path) {
  const std::vector<RecentImage> images = listRecentImages(appStore);
  if (const auto listed = std::ranges::find(images, path, &RecentImage::path); listed != images.end())
    return listed->name;
  // A store may have stayed when its picture left the list.
  const std::string plain = imageDisplayName(path), marked = markedName(path);
  const bool needsMark = fileExists(deviceStorePath(marked)) ||
                         std::ranges::count(images, plain, &RecentImage::name) > 0 ||
                         isStoreOfAnother(plain, path);
  return needsMark ? marked : plain;
}

std::string imageDisplayName(std::string_view path) {
  return std::string(fittingText(textFromBytes(getFileNamePart(path)), longestName));
}

std::string deviceStorePath(std::string_view sourceName) {
  return joinPath(getPrefsFolder(), deviceStoreFileName(sourceName));
}

std::map<std::string, std::string> listPictureStores() {
  std::map<std::string, std::string> stores;
  std::error_code failure;
  for (const auto& entry : std::filesystem::directory_iterator(getPrefsFolder(), failure)) {
    const std::string name = entry.path().filename().string(), path = entry.path().string();
    TaggedRecordFile store;
    // Those of the application and its films are large.
    if (!name.starts_with("BL (") || !name.ends_with(".prf") ||
        store.openForReading(path) != StoreStatus::open)
      continue;
    stores[path] = getFileNamePart(ownerOf(store).value_or(name));
  }
  return stores;
}

bool claimDeviceStore(TaggedRecordFile& deviceStore, const std::string& path) {
  const std::optional<std::string> owner = ownerOf(deviceStore);
  if (owner == path) return true;
  // Where the owner is gone, the picture was moved while the store couldn't be written.
  if (owner && fileExists(*owner)) return false;
  deviceStore.writeRecord(ownerType, ownerId, std::as_bytes(std::span(path)), "");
  return true;
}

void deleteRecentImageFiles(std::string_view sourceName) {
  const std::string store = deviceStorePath(sourceName), lockFile = store + ".lock";
  const FileLock lock(lockFile);
  if (!lock.holder().empty()) return;
  deletePreviewCacheFiles(sourceName, imageSourceKind, true, true);
  std::error_code missing;
  for (const std::string& file : {store, lockFile}) std::filesystem::remove(file, missing);
}

std::vector<RecentImage> listRecentImages(const TaggedRecordFile& appStore) {
  std::vector<std::int32_t> ids = appStore.recordIds(recentType);
  std::ranges::sort(ids);
  std::vector<RecentImage> images;
  for (const std::int32_t id : ids) {
    const auto record = appStore.readRecord(recentType, id);
    if (!record) continue;
    const std::string_view field(reinterpret_cast<const char*>(record->data()), record->size());
    const std::string path(field.substr(0, field.find('\0')));
    const std::string name = appStore.getRecordName(recentType, id);
    images.push_back({name.empty() ? imageDisplayName(path) : name, path});
  }
  return images;
}

void buildImageSourceList(TaggedRecordFile& appStore) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  const std::size_t count = images.size();
  for (const RecentImage& image : images) {
    if (isDeleted(image.path)) deleteRecentImageFiles(image.name);
  }
  std::erase_if(images, [](const RecentImage& image) { return !fileExists(image.path); });
  trimRecentImages(images, mostRecentImages + 1);  // the newest may never have got its preview
  if (images.size() != count) writeRecentImages(appStore, images);
}

bool addRecentImage(TaggedRecordFile& appStore, const std::string& path) {
  const RecentImage added{storeNameOf(appStore, path), path};
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (!images.empty() && images.back() == added) return true;
  std::erase(images, added);
  images.push_back(added);
  return writeRecentImages(appStore, images);
}

void dropOldestRecentImages(TaggedRecordFile& appStore) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (images.size() <= mostRecentImages) return;
  trimRecentImages(images, mostRecentImages);
  writeRecentImages(appStore, images);
}

void moveRecentImage(TaggedRecordFile& appStore, const std::string& oldPath, const std::string& newPath) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (std::ranges::count(images, oldPath, &RecentImage::path) == 0) return;
  const bool isCurrent = loadCurrentSource(appStore) == oldPath;
  // A picture that stood at the new path is gone, or it would not have been free.
  if (const auto gone = std::ranges::find(images, newPath, &RecentImage::path); gone != images.end()) {
    deleteRecentImageFiles(gone->name);
    images.erase(gone);
  }
  RecentImage& image = *std::ranges::find(images, oldPath, &RecentImage::path);
  if (TaggedRecordFile store; store.open(deviceStorePath(image.name)) == StoreStatus::open) {
    store.writeRecord(ownerType, ownerId, std::as_bytes(std::span(newPath)), "");
    store.close();
    const std::string name =
        imageDisplayName(newPath) == image.name ? image.name : storeNameOf(appStore, newPath);
    if (name != image.name && moveFile(deviceStorePath(image.name), deviceStorePath(name)))
      deleteRecentImageFiles(std::exchange(image.name, name));
  }
  image.path = newPath;
  writeRecentImages(appStore, images);
  if (isCurrent) saveCurrentSource(appStore, newPath);
}

void unlistRecentImage(TaggedRecordFile& appStore, const std::string& path) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (std::erase_if(images, [&](const RecentImage& image) { return image.path == path; }) > 0)
    writeRecentImages(appStore, images);
}

std::string loadCurrentSource(const TaggedRecordFile& appStore) {
  ImageSourceEntry entry;
  if (!appStore.readRecord(currentSourceType, currentSourceId, entry)) return {};
  // By its name: the numbers move up when another picture leaves the list.
  const std::vector<RecentImage> images = listRecentImages(appStore);
  const auto found = std::ranges::find(images, pascalToCString(entry.displayName), &RecentImage::name);
  return found == images.end() ? "" : found->path;
}

bool saveCurrentSource(TaggedRecordFile& appStore, const std::string& path) {
  const std::vector<RecentImage> images = listRecentImages(appStore);
  const auto found = std::ranges::find(images, path, &RecentImage::path);
  if (found == images.end()) return false;
  ImageSourceEntry entry{.number = std::int16_t(found - images.begin() + 1)};
  cStringToPascal(found->name, entry.displayName);
  return appStore.writeRecord(currentSourceType, currentSourceId, entry, "");
}
