#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "batch/entry_document.h"
#include "imaging/geometry/orientation.h"

/// A file, or a folder, that is to become an entry. Without an orientation the file's own counts.
struct DroppedPicture {
  std::string path;
  std::optional<PreviewOrientation> orientation = {};
};

/// What the job manager needs of the light table and the albums; `host/wiring` fills it in.
struct JobLinks {
  /// Without it the window has no button for the light table.
  std::function<void()> toggleLightTable = {};
  std::function<bool()> isLightTableShown = [] { return false; };
  /// The answer is empty unless the folder is an album's.
  std::function<std::string(const std::string& folder)> albumCaption = [](const std::string&) { return ""; };
  /// The answer is empty for a folder whose pictures have no order and orientation of their own. Throws
  /// `WorkFailed` while some are still on their way into an album.
  std::function<std::vector<DroppedPicture>(const std::string& folder)> albumPictures =
      [](const std::string&) { return std::vector<DroppedPicture>(); };
  std::function<void(const std::string& path)> fileWritten = [](const std::string&) {};
};
