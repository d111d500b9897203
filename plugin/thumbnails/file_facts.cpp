#include "thumbnails/file_facts.h"

#include <algorithm>

#include "cameraraw/camera_raw_reader.h"
#include "imagefiles/image_files.h"
#include "imagefiles/tags/exif_field_table.h"
#include "pipeline/source/file_thumbnail.h"
#include "platform/files/files.h"
#include "platform/text.h"

namespace {

std::unique_ptr<CblImageReader> openForFacts(const std::string& path) {
  auto reader = openImageReader(path, {}, cameraRawOpener());
  return reader && reader->isOpen() && reader->readInfo() == ReaderResult::done ? std::move(reader) : nullptr;
}

std::string describeByteCount(std::int64_t bytes) {
  constexpr double kilobyte = 1024, megabyte = kilobyte * kilobyte;
  const auto count = double(bytes);
  if (count <= kilobyte) return std::to_string(bytes) + " Byte";
  if (count <= megabyte) return formatFixedPoint(count / kilobyte, 2) + " KB";
  return formatFixedPoint(count / megabyte, 2) + " MB";
}

}  // namespace

std::optional<ImageFileSize> readImageSize(const std::string& path) {
  const auto reader = openForFacts(path);
  if (!reader) return {};
  const ImageInfoRecord& info = reader->info();
  const int orientation = exifOrientationOf(*reader);
  return ImageFileSize{.width = info.width,
                       .height = info.height,
                       .bytes = getFileSize(path).value_or(0),
                       .square = squarePixelSize(info),
                       .resolution = double(std::max(info.xResolution, info.yResolution)),
                       .exifOrientation = isExifOrientation(orientation) ? orientation : 1};
}

std::string describeImageSize(const ImageFileSize& size) {
  return std::to_string(size.width) + " x " + std::to_string(size.height) + " Pixel (" +
         describeByteCount(size.bytes) + ")";
}

PreviewOrientation readFileOrientation(const std::string& path) {
  const auto reader = openForFacts(path);
  return orientationFromExifCode(reader ? exifOrientationOf(*reader) : 1);
}

std::vector<ExifField> readFileExifFields(const std::string& path) {
  std::vector<ExifField> fields = copyExifFieldTable();
  if (const auto reader = openForFacts(path)) reader->readExifFields(fields);
  return fields;
}
