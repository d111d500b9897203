#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"

/// A picture as the light table hands it to jobs, captions and printing.
struct ListedPicture {
  std::string path;
  /// How the unturned pixels are shown, with the file's own orientation included. Without a value the file's
  /// own orientation counts (`readFileOrientation`).
  std::optional<PreviewOrientation> orientation = {};
  /// It is unturned, small and in sRGB, and null when it hasn't been read; `ThumbnailService` has any size.
  std::shared_ptr<const Bitmap> thumbnail = {};
  bool isSelected = false;
};
using ListedPictures = std::vector<ListedPicture>;

inline ListedPictures selectedPictures(ListedPictures pictures) {
  std::erase_if(pictures, [](const ListedPicture& picture) { return !picture.isSelected; });
  return pictures;
}

inline std::vector<std::string> pathsOf(const ListedPictures& pictures) {
  std::vector<std::string> paths;
  for (const ListedPicture& picture : pictures) paths.push_back(picture.path);
  return paths;
}
