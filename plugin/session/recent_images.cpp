#include "session/recent_images.h"

#include <algorithm>

#include "platform/files/files.h"
#include "platform/record_text.h"
#include "session/picture_stores.h"

namespace {

constexpr RecordType recentType = "RTI1", currentSourceType = "SCAN";
constexpr std::int32_t currentSourceId = 128;
constexpr std::size_t usualPathField = 256;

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
    if (!appStore.writeRecord(recentType, id++, std::as_bytes(std::span(field)), image.storeName))
      return false;
  }
  return changes.save();
}

/// Answers false when there are none.
template <class Predicate>
bool forgetIf(std::vector<RecentImage>& images, Predicate leaves) {
  return std::erase_if(images, [&](const RecentImage& image) {
           if (!leaves(image)) return false;
           deletePreviews(image.storeName);
           return true;
         }) > 0;
}

bool forgetOldest(std::vector<RecentImage>& images, std::size_t count) {
  const std::size_t tooMany = images.size() - std::min(count, images.size());
  return forgetIf(images,
                  [&, seen = std::size_t(0)](const RecentImage&) mutable { return seen++ < tooMany; });
}

}  // namespace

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
  const bool areMissing = forgetIf(images, [](const RecentImage& image) { return !fileExists(image.path); });
  // The newest may never have got its preview.
  if (forgetOldest(images, mostRecentImages + 1) || areMissing) writeRecentImages(appStore, images);
}

bool addRecentImage(TaggedRecordFile& appStore, const RecentImage& added) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (!images.empty() && images.back() == added) return true;
  std::erase_if(images, [&](const RecentImage& image) { return image.storeName == added.storeName; });
  forgetIf(images, [&](const RecentImage& image) { return image.path == added.path; });
  images.push_back(added);
  return writeRecentImages(appStore, images);
}

void dropOldestRecentImages(TaggedRecordFile& appStore) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (forgetOldest(images, mostRecentImages)) writeRecentImages(appStore, images);
}

void moveRecentImage(TaggedRecordFile& appStore, const std::string& oldPath, const std::string& newPath) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (std::ranges::count(images, oldPath, &RecentImage::path) == 0) return;
  forgetIf(images, [&](const RecentImage& image) { return image.path == newPath; });
  std::ranges::find(images, oldPath, &RecentImage::path)->path = newPath;
  writeRecentImages(appStore, images);
}

void unlistRecentImage(TaggedRecordFile& appStore, const std::string& path) {
  std::vector<RecentImage> images = listRecentImages(appStore);
  if (forgetIf(images, [&](const RecentImage& image) { return image.path == path; }))
    writeRecentImages(appStore, images);
}

RecentImage loadCurrentSource(const TaggedRecordFile& appStore) {
  ImageSourceEntry entry;
  if (!appStore.readRecord(currentSourceType, currentSourceId, entry)) return {};
  // By its name: the numbers move up when another picture leaves the list.
  const std::vector<RecentImage> images = listRecentImages(appStore);
  const auto found = std::ranges::find(images, pascalToCString(entry.displayName), &RecentImage::storeName);
  return found == images.end() ? RecentImage() : *found;
}

bool saveCurrentSource(TaggedRecordFile& appStore, const std::string& path) {
  const std::vector<RecentImage> images = listRecentImages(appStore);
  const auto found = std::ranges::find(images, path, &RecentImage::path);
  if (found == images.end()) return false;
  ImageSourceEntry entry{.number = std::int16_t(found - images.begin() + 1)};
  cStringToPascal(found->storeName, entry.displayName);
  return appStore.writeRecord(currentSourceType, currentSourceId, entry, "");
}
