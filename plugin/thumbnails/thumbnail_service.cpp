#include "thumbnails/thumbnail_service.h"

#include <algorithm>
#include <cmath>

#include "imagefiles/jpeg/jpeg_codec.h"
#include "pipeline/source/file_thumbnail.h"
#include "thumbnails/thumbnail_sizes.h"

namespace {

constexpr int storedJpegQuality = 85;
/// The thumbnails that cameras write are 160 pixels wide, and a file's own is never enlarged.
constexpr int quickThumbnailSide = 128;

std::shared_ptr<const Bitmap> shrunkToSide(Bitmap picture, int side) {
  const double scale = double(side) / std::max(picture.width(), picture.height());
  if (scale >= 1) return std::make_shared<Bitmap>(std::move(picture));
  const auto scaled = [&](int length) { return std::max(1, int(std::lround(length * scale))); };
  auto small = std::make_shared<Bitmap>(scaled(picture.width()), scaled(picture.height()), 24);
  stretchDibIntoDib(picture, picture.bounds(), *small, small->bounds());
  return small;
}

std::optional<Thumbnail> decodeStored(const std::optional<StoredThumbnail>& stored, int side) try {
  if (!stored) return {};
  return Thumbnail{shrunkToSide(readJpegBitmap(stored->jpeg, side), side), stored->exifOrientation,
                   Readability::readable, true};
} catch (const DataError&) {
  return {};
}

const Thumbnail missingThumbnail{.readability = Readability::refused, .isFinal = true};

}  // namespace

ThumbnailService::ThumbnailService(const RunSettings& settings, const std::string& databasePath)
    : settings_(std::make_shared<RunSettings>(settings)),
      database_(std::make_shared<ThumbnailDatabase>(databasePath)) {}

Thumbnail ThumbnailService::loadThumbnail(const std::string& path, int side, ThumbnailQuality quality) const {
  const auto file = findPictureFile(path);
  if (!file) return missingThumbnail;
  if (auto stored = decodeStored(database_->lookupThumbnail(*file), side)) return *stored;
  if (quality == ThumbnailQuality::full) {
    Thumbnail made = makeAndStore(*file);
    if (made.pixels) made.pixels = shrunkToSide(*made.pixels, side);
    return made;
  }
  UnturnedThumbnail own = readUnturnedThumbnail(resolveShortcut(path), quickThumbnailSide, *settings_,
                                                ThumbnailSource::embeddedOnly);
  if (own.picture.isEmpty()) return {};
  return {shrunkToSide(std::move(own.picture), side), own.exifOrientation, Readability::readable};
}

Thumbnail ThumbnailService::prepareThumbnail(const std::string& path) const {
  const auto file = findPictureFile(path);
  if (!file) return missingThumbnail;
  if (const auto code = database_->lookupOrientation(*file))
    return {nullptr, *code, Readability::readable, true};
  Thumbnail made = makeAndStore(*file);
  made.pixels.reset();
  return made;
}

Thumbnail ThumbnailService::makeAndStore(const PictureFile& file) const {
  PictureFile target = file;
  target.path = resolveShortcut(file.path);
  UnturnedThumbnail read = readUnturnedThumbnail(target.path, storedThumbnailSide, *settings_);
  // A file that is still being written is neither judged nor remembered.
  const bool isAtRest = findPictureFile(file.path) == file;
  if (read.picture.isEmpty())
    return {.readability = isAtRest ? judgeUnreadFile(target, read) : Readability::refused, .isFinal = true};
  if (isAtRest)
    database_->storeThumbnail(file, {writeJpegBitmap(read.picture, storedJpegQuality), read.exifOrientation});
  return {std::make_shared<Bitmap>(std::move(read.picture)), read.exifOrientation, Readability::readable,
          true};
}
