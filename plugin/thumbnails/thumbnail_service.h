#pragma once

#include <memory>
#include <string>

#include "imaging/bitmap.h"
#include "pipeline/run_settings.h"
#include "thumbnails/readability.h"
#include "thumbnails/thumbnail_database.h"

struct Thumbnail {
  /// It has 24 bits and is unturned, in sRGB. It is null when there is none.
  std::shared_ptr<const Bitmap> pixels = {};
  int exifOrientation = 1;  ///< see `orientationFromExifCode`
  Readability readability = Readability::unknown;
  bool isFinal = false;  ///< asking again brings nothing better
};

enum class ThumbnailQuality {
  quick,  ///< from the database, or the small one that the file brings along
  full,   ///< from the database, or made from the picture and stored there
};

/// Gives a small picture of any file. Copies share one database; any thread may call them, and waits for the
/// disk. Windows use `ThumbnailReader`.
class ThumbnailService {
 public:
  explicit ThumbnailService(const RunSettings& settings,
                            const std::string& databasePath = thumbnailDatabasePath());

  /// No side is longer than `side`, nor than `storedThumbnailSide`.
  Thumbnail loadThumbnail(const std::string& path, int side,
                          ThumbnailQuality quality = ThumbnailQuality::full) const;
  /// Sees to it that the database has the thumbnail, and answers without its pixels.
  Thumbnail prepareThumbnail(const std::string& path) const;

  const RunSettings& settings() const { return *settings_; }
  ThumbnailDatabase& database() const { return *database_; }

 private:
  Thumbnail makeAndStore(const PictureFile& file) const;

  std::shared_ptr<const RunSettings> settings_;
  std::shared_ptr<ThumbnailDatabase> database_;
};
