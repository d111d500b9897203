/*
 * Chooses the reader for an image file and answers which files are images at all. One table of
 * extensions feeds the list, the chooser patterns, the support test and the choice of reader. A
 * camera RAW opener, when the caller passes one, is asked before the table, since the contents of
 * such a file count for more than its name.
 */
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

// The patterns keep this order, and a search takes the first match. Texts need their point and
// lower case.
constexpr ImageFileExtension extensions[] = {
    {".tif", Type::tiff},       {".tiff", Type::tiff},     {".dt", Type::tiff},
    {"._dt", Type::tiff},       {".jpg", Type::jpeg},      {".jpeg", Type::jpeg},
    {".jpe", Type::jpeg},       {".jp2", Type::jpeg2000},  {".jpx", Type::jpeg2000},
    {".jpf", Type::jpeg2000},   {".psd", Type::psd},       {".pcd", Type::photoCd},
    {".crw", Type::cameraRaw},  {".mrw", Type::cameraRaw}, {".mef", Type::cameraRaw},
    {".arw", Type::cameraRaw},  {".nef", Type::cameraRaw}, {".nrw", Type::cameraRaw},
    {".raf", Type::cameraRaw},  {".orf", Type::cameraRaw}, {".dcr", Type::cameraRaw},
    {".x3f", Type::cameraRaw},  {".rw2", Type::cameraRaw}, {".rwz", Type::cameraRaw},
    {".rwl", Type::cameraRaw},  {".raw", Type::cameraRaw}, {".srf", Type::cameraRaw},
    {".sr2", Type::cameraRaw},  {".cs1", Type::cameraRaw}, {".cs4", Type::cameraRaw},
    {".cs16", Type::cameraRaw}, {".mos", Type::cameraRaw}, {".kst", Type::cameraRaw},
    {".pef", Type::cameraRaw},  {".cr2", Type::cameraRaw}, {".cr3", Type::cameraRaw},
    {".dng", Type::cameraRaw},  {".erf", Type::cameraRaw}, {".k25", Type::cameraRaw},
    {".kdc", Type::cameraRaw},  {".dc2", Type::cameraRaw},
};

// The pointer leads into the static table, so it stays valid; null means an unknown extension.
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

// The overload with an error code doesn't throw: a path that can't be examined counts as no file,
// and so does a folder.
bool isFile(const std::string& path) {
  std::error_code ignored;
  return std::filesystem::is_regular_file(path, ignored);
}

}  // namespace

std::span<const ImageFileExtension> imageFileExtensions() {
  return extensions;
}

// The separator goes before each entry but the first, so none is left at the end.
std::string imageFilePatterns() {
  std::string patterns;
  for (const ImageFileExtension& known : extensions)
    patterns += (patterns.empty() ? "*" : ";*") + std::string(known.text);
  return patterns;
}

std::unique_ptr<CblImageReader> openImageReader(const std::string& path, const ImageReaderSettings& settings,
                                                const CameraRawOpener& openCameraRaw) {
  // Comes first so that the opener is never asked about a missing file or a folder.
  if (!isFile(path)) return nullptr;
  if (openCameraRaw) {
    if (auto reader = openCameraRaw(path)) return reader;
  }
  auto stream = std::make_shared<CblFileStream>(path);
  // The outcome isn't tested here; a reader is made either way, and its `isOpen` tells.
  stream->openForReading();
  // This extension isn't in the table, so the switch below would answer with nothing.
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
    // Camera RAW extensions end here too: a ".nef" file that the opener didn't take gets no
    // reader.
    default:
      return nullptr;
  }
}

bool isSupportedImageFile(const std::string& path) {
  return hasNoExtension(path) || findExtension(path);
}

// With an opener that accepts it, "a.tif" is camera RAW, otherwise TIFF. "a.nef" is camera RAW by
// name alone, without a look at the disk.
EblImageFileType imageTypeOfFile(const std::string& path, const CameraRawOpener& openCameraRaw) {
  const bool mayBeRaw = hasNoExtension(path) || hasExtension(path, "tif") || hasExtension(path, "tiff") ||
                        hasExtension(path, "jpg");
  // The costly question stands last, after the cheap tests. The reader it makes is dropped at
  // once.
  if (mayBeRaw && openCameraRaw && isFile(path) && openCameraRaw(path)) return Type::cameraRaw;
  return typeByExtension(path);
}
