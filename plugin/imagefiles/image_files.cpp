#include "imagefiles/image_files.h"

#include <algorithm>
#include <filesystem>

#include "imagefiles/jpeg/jpeg_reader.h"
#include "imagefiles/jpeg2000/jpeg2000_reader.h"
#include "imagefiles/photocd/photocd_reader.h"
#include "imagefiles/psd/psd_reader.h"
#include "imagefiles/tiff/tiff_reader.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

using Type = EblImageFileType;

constexpr ImageFileExtension extensions[] = {
    // text, type, supported, listed, chosen
    {".tif", Type::tiff, true, true, true},       {".tiff", Type::tiff, true, true, false},
    {".dt", Type::tiff, true, true, false},       {"._dt", Type::tiff, true, true, false},
    {".jpg", Type::jpeg, true, true, true},       {".jpe", Type::jpeg, true, true, false},
    {".jp2", Type::jpeg2000, true, true, true},   {".jpx", Type::jpeg2000, true, true, true},
    {".jpf", Type::jpeg2000, true, true, true},   {".psd", Type::psd, true, true, true},
    {".pcd", Type::photoCd, true, true, true},    {".crw", Type::cameraRaw, true, true, true},
    {".mrw", Type::cameraRaw, true, true, true},  {".mef", Type::cameraRaw, true, true, false},
    {".arw", Type::cameraRaw, true, true, false}, {".nef", Type::cameraRaw, true, true, true},
    {".nrw", Type::cameraRaw, true, true, false}, {".raf", Type::cameraRaw, true, true, true},
    {".orf", Type::cameraRaw, true, true, true},  {".dcr", Type::cameraRaw, true, true, true},
    {".x3f", Type::cameraRaw, true, true, true},  {".rw2", Type::cameraRaw, true, true, false},
    {".rwz", Type::cameraRaw, true, true, false}, {".rwl", Type::cameraRaw, true, true, false},
    {".raw", Type::cameraRaw, true, true, true},  {".srf", Type::cameraRaw, true, true, true},
    {".sr2", Type::cameraRaw, true, true, true},  {".cs1", Type::cameraRaw, true, true, true},
    {".cs4", Type::cameraRaw, true, true, true},  {".cs16", Type::none, true, true, true},
    {".mos", Type::cameraRaw, true, true, true},  {".kst", Type::cameraRaw, true, true, true},
    {".hdr", Type::none, false, true, false},     {".pef", Type::cameraRaw, true, true, true},
    {".cr2", Type::cameraRaw, true, true, true},  {".dng", Type::cameraRaw, true, true, true},
    {".erf", Type::cameraRaw, true, true, true},  {".k25", Type::cameraRaw, true, true, true},
    {".kdc", Type::cameraRaw, true, true, true},  {".dc2", Type::cameraRaw, true, true, true},
    {".jpeg", Type::jpeg, false, false, false},
};

const ImageFileExtension* findExtension(const std::string& path) {
  const std::string extension = splitPath(path).extension;
  const auto found = std::ranges::find_if(
      extensions, [&](const ImageFileExtension& known) { return equalsIgnoringCase(known.text, extension); });
  return found == std::end(extensions) ? nullptr : &*found;
}

Type typeByExtension(const std::string& path) {
  const ImageFileExtension* known = findExtension(path);
  return known ? known->type : Type::none;
}

bool hasNoExtension(const std::string& path) {
  return splitPath(path).extension.empty();
}

bool isFile(const std::string& path) {
  std::error_code ignored;
  return std::filesystem::is_regular_file(path, ignored);
}

}  // namespace

std::span<const ImageFileExtension> imageFileExtensions() {
  return extensions;
}

std::unique_ptr<CblImageReader> openImageReader(const std::string& path, const ImageReaderSettings& settings,
                                                const CameraRawOpener& openCameraRaw) {
  if (!isFile(path)) return nullptr;
  if (openCameraRaw) {
    if (auto reader = openCameraRaw(path)) return reader;
  }
  auto stream = std::make_shared<CblFileStream>(path);
  stream->openForReading(settings.forWriting ? "r+b" : "rb");
  if (hasExtension(path, "iri")) return std::make_unique<CblPsdReader>(std::move(stream), settings);
  switch (typeByExtension(path)) {
    case Type::tiff:
      return std::make_unique<CblTiffReader>(std::move(stream), settings);
    case Type::jpeg:
      return std::make_unique<CblJpegReader>(std::move(stream), settings);
    case Type::jpeg2000:
      return std::make_unique<CblJpeg2000Reader>(std::move(stream), settings);
    case Type::photoCd:
      return std::make_unique<CblPhotoCdReader>(std::move(stream), settings);
    case Type::psd:
      return std::make_unique<CblPsdReader>(std::move(stream), settings);
    default:
      return nullptr;
  }
}

bool isSupportedImageFile(const std::string& path) {
  const ImageFileExtension* known = findExtension(path);
  return hasNoExtension(path) || (known && known->supported);
}

EblImageFileType imageTypeOfFile(const std::string& path, const CameraRawOpener& openCameraRaw) {
  const bool mayBeRaw = hasNoExtension(path) || hasExtension(path, "tif") || hasExtension(path, "tiff") ||
                        hasExtension(path, "jpg");
  if (mayBeRaw && openCameraRaw && isFile(path) && openCameraRaw(path)) return Type::cameraRaw;
  return typeByExtension(path);
}
