#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "settings/stores/record_store.h"

// The pictures opened last, kept in the application store. When a picture leaves them, its caches go, and its
// store stays (see picture_stores.h).

struct RecentImage {
  std::string storeName;
  std::string path;

  bool operator==(const RecentImage&) const = default;
};

constexpr std::size_t mostRecentImages = 6;
/// The kind of every image source, as the names of some caches have it.
constexpr std::string_view imageSourceKind = "KST";

/// The oldest first.
std::vector<RecentImage> listRecentImages(const TaggedRecordFile& appStore);
/// Drops the pictures whose files are missing, and the oldest of too many.
void buildImageSourceList(TaggedRecordFile& appStore);
/// Makes the picture the newest. The list may be too long afterwards, until the oldest are dropped.
bool addRecentImage(TaggedRecordFile& appStore, const RecentImage& image);
void dropOldestRecentImages(TaggedRecordFile& appStore);
/// A picture that stood at the new path leaves the list.
void moveRecentImage(TaggedRecordFile& appStore, const std::string& oldPath, const std::string& newPath);
void unlistRecentImage(TaggedRecordFile& appStore, const std::string& path);

/// The picture to begin with next time; its path is empty when there is none.
RecentImage loadCurrentSource(const TaggedRecordFile& appStore);
bool saveCurrentSource(TaggedRecordFile& appStore, const std::string& path);
