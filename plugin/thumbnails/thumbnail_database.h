#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "thumbnails/folder_listing.h"

class SqliteConnection;

struct StoredThumbnail {
  std::vector<std::byte> jpeg;  ///< unturned, in sRGB
  int exifOrientation = 1;
};

/// The one file in the user's cache folder; empty when that folder can't be had.
std::string thumbnailDatabasePath();

/// Keeps thumbnails by path, size and time of change. Any thread may call it, and any number of objects and
/// programs may share the file. Nothing here fails: a damaged file is begun anew, and what can't be stored
/// is read from its picture again the next time.
class ThumbnailDatabase {
 public:
  static constexpr std::int64_t usualLimit = std::int64_t(1) << 30;

  /// The file is opened at the first use.
  explicit ThumbnailDatabase(std::string path = thumbnailDatabasePath(), std::int64_t mostBytes = usualLimit);
  ~ThumbnailDatabase();

  /// A file that has had this name until a moment has no thumbnail from after that.
  std::optional<StoredThumbnail> lookupThumbnail(const PictureFile& file, std::int64_t hadNameUntil = 0);
  /// The same without reading the thumbnail's bytes.
  std::optional<int> lookupOrientation(const PictureFile& file);
  /// Above the limit, the thumbnails of the folders that were seen longest ago go.
  void storeThumbnail(const PictureFile& file, const StoredThumbnail& thumbnail);

  /// It is called when the file stands at `target`. The thumbnail takes that file's size and time.
  void copyCachedThumbnail(const std::string& source, const std::string& target);
  void removeCachedThumbnail(const std::string& path);
  void deleteFolderThumbnailCache(const std::string& folder);

  /// Notes that the folder was seen now with these files. The thumbnails of its other files go.
  void pruneThumbnailDatabase(const std::string& folder, std::span<const PictureFile> files);

 private:
  template <class Work>
  void withConnection(const Work& work);
  void trim(SqliteConnection& connection, std::string_view keptFolder) const;

  const std::string path_;
  const std::int64_t mostBytes_;
  std::mutex mutex_;
  std::unique_ptr<SqliteConnection> connection_;
};
