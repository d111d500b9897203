#include "pipeline/source/file_thumbnail.h"

#include <algorithm>
#include <cmath>

#include "cameraraw/camera_raw_reader.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/image_files.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imaging/resampling/orient_rows.h"
#include "pipeline/source/reader_colors.h"
#include "pipeline/source/source_image.h"

namespace {

ImageReaderSettings srgbReaderSettings(const RunSettings& settings, int minimumSize) {
  const ColorSettings colors{.workingProfile = standardProfilePath(StandardProfile::sRgb),
                             .intent = settings.colors.intent};
  ImageReaderSettings reader = workingSpaceReaderSettings(colors, settings.gammas);
  reader.minimumSize = minimumSize;
  // What can be opened is also shown here, and doesn't look like a file to be deleted.
  reader.acceptsDamage = true;
  return reader;
}

bool isWiderThanHigh(const ImageInfoRecord& info) {
  return info.width > info.height;
}

/// A TIFF's reduced image serves when it is large enough and lies as the full one does.
std::unique_ptr<CblImageReader> openReducedImage(const CblImageReader& full, int side,
                                                 const RunSettings& settings) {
  if (full.isCameraRaw() || imageTypeOfFile(full.path()) != EblImageFileType::tiff) return nullptr;
  ImageReaderSettings reduced = srgbReaderSettings(settings, side);
  reduced.preferReducedImage = true;
  auto reader = openImageReader(full.path(), reduced);
  const bool serves = reader && reader->readInfo() == ReaderResult::done && reader->isReducedImage() &&
                      std::max(reader->info().width, reader->info().height) >= side &&
                      isWiderThanHigh(reader->info()) == isWiderThanHigh(full.info());
  return serves ? std::move(reader) : nullptr;
}

Bitmap blankThumbnail(const ImageInfoRecord& info, int side) {
  const PixelSize size = squarePixelSize(info);
  const double scale = std::min(1.0, double(side) / std::max(size.width, size.height));
  const auto scaled = [&](int length) { return std::max(1, int(std::lround(length * scale))); };
  return Bitmap(scaled(size.width), scaled(size.height), 24);
}

}  // namespace

std::unique_ptr<CblImageReader> openSrgbReader(const std::string& path, int minimumSize,
                                               const RunSettings& settings) {
  const ImageReaderSettings reader = srgbReaderSettings(settings, minimumSize);
  return openImageReader(path, reader, cameraRawOpener(settings.rawCache, reader));
}

int exifOrientationOf(CblImageReader& reader) {
  if (reader.isCameraRaw()) return static_cast<CblCameraRawReader&>(reader).cameraRecord().orientation;
  return int(reader.readTagValue(Tag::orientation, 0).value_or(TagEntry()).wholeAt());
}

PixelSize squarePixelSize(const ImageInfoRecord& info) {
  constexpr double mostStretch = 8;
  const double ratio =
      info.xResolution > 0 && info.yResolution > 0 ? double(info.yResolution) / info.xResolution : 1;
  if (ratio > mostStretch || ratio < 1 / mostStretch) return {info.width, info.height};
  return {int(std::lround(info.width * std::max(ratio, 1.0))),
          int(std::lround(info.height / std::min(ratio, 1.0)))};
}

UnturnedThumbnail readUnturnedThumbnail(const std::string& path, int side, const RunSettings& settings,
                                        ThumbnailSource source) {
  UnturnedThumbnail thumbnail;
  auto reader = openSrgbReader(path, side, settings);
  thumbnail.hasReader = reader && reader->isOpen();
  if (thumbnail.hasReader) thumbnail.result = reader->readInfo();
  if (thumbnail.result != ReaderResult::done) return thumbnail;

  thumbnail.exifOrientation = exifOrientationOf(*reader);
  Bitmap picture = blankThumbnail(reader->info(), side);
  const auto reduced = openReducedImage(*reader, side, settings);
  if ((reduced && reduced->drawThumbnail(picture)) || reader->drawThumbnail(picture, source)) {
    thumbnail.picture = std::move(picture);
  } else if (source == ThumbnailSource::any) {
    // A TIFF of some kinds is refused only when its pixels are asked for.
    thumbnail.result = reader->beginReading();
    if (thumbnail.result == ReaderResult::done) thumbnail.result = ReaderResult::badData;
  }
  return thumbnail;
}

Bitmap readFileThumbnail(const std::string& path, int side, const RunSettings& settings,
                         std::optional<PreviewOrientation> orientation) {
  const UnturnedThumbnail thumbnail = readUnturnedThumbnail(path, side, settings);
  if (thumbnail.picture.isEmpty()) return {};
  return orientBitmap(
      thumbnail.picture,
      orientationEntry(orientation.value_or(orientationFromExifCode(thumbnail.exifOrientation))));
}
