#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "settings/stores/record_store.h"

// The pictures opened last, kept in the application store. A picture's store and caches (see
// store_name.h) live as long as its entry.

struct RecentImage {
  std::string name;
  std::string path;

  bool operator==(const RecentImage&) const = default;
};

constexpr std::size_t mostRecentImages = 6;
/// The kind of every image source, as the names of some caches have it.
constexpr std::string_view imageSourceKind = "KST";

/// The file's name, cut to what a record's name holds.
std::string imageDisplayName(std::string_view path);

/// The oldest first.
std::vector<RecentImage> listRecentImages(const TaggedRecordFile& appStore);
/// Drops the pictures whose files are gone, and the oldest of too many, with their stores and caches.
void buildImageSourceList(TaggedRecordFile& appStore);
/// Makes the picture the newest. The list may be too long afterwards, until the oldest are dropped.
bool addRecentImage(TaggedRecordFile& appStore, const std::string& path);
void dropOldestRecentImages(TaggedRecordFile& appStore);
/// The entry and the store follow a picture to its new path. The store must be closed.
void moveRecentImage(TaggedRecordFile& appStore, const std::string& oldPath, const std::string& newPath);
/// A picture that can't be read at the moment leaves the list, but its store stays.
void unlistRecentImage(TaggedRecordFile& appStore, const std::string& path);

/// Tells where the settings of a picture of this name are kept.
std::string deviceStorePath(std::string_view sourceName);
/// The stores of all pictures by their paths, each with the file name of its picture. Some of these have left
/// the list, and may come back.
std::map<std::string, std::string> listPictureStores();
/// Notes in a store whose it is. It answers false when it belongs to another picture that is still there.
bool claimDeviceStore(TaggedRecordFile& deviceStore, const std::string& path);
/// The store and the caches, unless another instance has that store open.
void deleteRecentImageFiles(std::string_view sourceName);

/// The picture to begin with next time; empty when there is none.
std::string loadCurrentSource(const TaggedRecordFile& appStore);
bool saveCurrentSource(TaggedRecordFile& appStore, const std::string& path);
