#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

/// What a camera file says about itself before it is decoded.
struct RawImageFacts {
  int width = 0;
  int height = 0;
  bool hasValidCameraProfile = false;  ///< for the camera that took it
  /// Letters and digits that no other picture has; a copy of the file has the same.
  std::string print{};
};

/// Decoded camera files, kept so that they open quickly the next time. The oldest make room for new ones.
class RawCache {
 public:
  struct Settings {
    std::string albumRoot;
    std::int64_t maximumSize = 1000 << 20;  ///< in bytes
    std::function<std::optional<RawImageFacts>(const std::string& imagePath)> identifyRawFile;
    /// The name of the album that this folder is; empty for other folders.
    std::function<std::string(const std::string& folder)> albumName;
  };
  explicit RawCache(Settings settings) : settings_(std::move(settings)) {}

  enum class State {
    unusable = 0,  ///< the image or the cache can't be read
    cached = 1,    ///< the decoded image is at `path`
    room = 2,      ///< it may be written to `path`
    full = 3
  };
  struct Entry {
    State state = State::unusable;
    std::string path;
  };
  /// The decoded file of an image or a place for it. With `mayTrim`, old files go when it needs their room.
  /// `extraBytes` are needed besides the image's own.
  Entry getRawCacheFile(const std::string& imagePath, bool mayTrim, std::int64_t extraBytes = 0) const;
  /// It only looks for the decoded file; the path is empty when there is none that is still valid.
  std::string findRawCacheFile(const std::string& imagePath) const;

  /// Gives the images that seem to have a decoded file. It reads the names in the cache once, and opens
  /// nothing.
  std::vector<std::string> findCachedImages(const std::vector<std::string>& imagePaths) const;
  void deleteRawCacheFile(const std::string& imagePath) const;
  /// Lets the decoded files follow images that were renamed or moved, so that they go with their album and
  /// are seen at a glance. Each pair is the old and the new path.
  void followImages(std::span<const std::pair<std::string, std::string>> moves) const;
  /// Deletes the files of an album or, without a name, those that belong to none. The user should be asked
  /// before (text 7039).
  bool clearCacheFolder(const std::string& album = {}) const;
  /// Deletes all; to be asked before, too.
  bool deleteCacheFolder() const;

 private:
  State makeRoom(const std::string& folder, std::int64_t needed, bool mayTrim) const;

  Settings settings_;
};

/// The size of a decoded image: three channels of 16 bits and a header.
constexpr std::int64_t rawScanFileSize(int width, int height) {
  return std::int64_t{width} * height * 3 * 2 + 28;
}
