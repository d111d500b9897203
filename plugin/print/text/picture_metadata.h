#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "platform/string_table.h"
#include "platform/tasks.h"
#include "print/page/page.h"

/// What the texts of a page can say about a picture.
struct PictureMetadata {
  std::map<Text, std::string> values;  ///< by the label of their field
  std::string exifText, iptcText;      ///< Each has a line with label and value for every field.
};

/// A file that can't be read says nothing. Any thread may ask.
PictureMetadata readPictureMetadata(const std::string& path);

/// Keeps the metadata of pictures, which it reads once.
class MetadataCache {
 public:
  /// The cache of a job waits for each file.
  MetadataCache() = default;
  /// The cache of a window reads in the background, has no values meanwhile, and calls `onRead` for each
  /// file.
  explicit MetadataCache(std::function<void()> onRead)
      : onRead_(std::move(onRead)), reading_(std::in_place) {}

  const PictureMetadata& of(const std::string& path);
  /// It gives nothing for a token that isn't a placeholder, and an empty text for a missing value. A free
  /// text has no path.
  std::optional<std::string> valueOf(const PagePicture& picture, std::string_view token);
  /// The file has changed.
  void forget(const std::string& path) { known_.erase(path); }

 private:
  std::map<std::string, PictureMetadata> known_;
  std::function<void()> onRead_;
  std::optional<TaskGroup> reading_;
};
