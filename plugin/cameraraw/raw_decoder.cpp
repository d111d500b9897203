/*
 * Recognises camera files with LibRaw and converts them to planar 16 bit PSD files in the camera's
 * linear colours. A conversion identifies the file, looks for missing parts of a DNG, decodes and
 * then writes one plane after the other. White level and damage are known only after decoding, so
 * the PSD header carries them, and `readConvertedCamera` gets them back from there. Thumbnails
 * need no PSD: they come from the embedded picture or from a decode at half size in memory.
 */
#include "cameraraw/raw_decoder.h"

#include <algorithm>
#include <cmath>

#include "cameraraw/quick_development.h"
#include "cameraraw/raw_file.h"
#include "imagefiles/image_files.h"
#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/read_bytes.h"
#include "imagefiles/reader_result.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "imaging/image.h"
#include "imaging/parallel_rows.h"
#include "platform/files/new_file.h"
#include "platform/files/paths.h"

namespace {

// The white level is stored as a whole number of these steps: 0.85 becomes 13926.
constexpr int whiteLevelUnit = 16384;
// These follow from the order in `psdHeader` and must change with it: 4 bytes of signature and 2
// of version come before the damage flag, then 2 for the flag and 2 single bytes before the white
// level.
constexpr std::int64_t psdHeaderSize = 40, damagePosition = 6, whiteLevelPosition = 10;

/// Scanners and editors write a maker's name too, and LibRaw takes their grey pictures for mosaics. For some
/// cameras it tells the sensor's width whatever the file holds.
bool isFinishedTiff(CblFileStream& stream, const RawFile& file, int sensorWidth) try {
  constexpr int mosaic = 32803;
  const TiffMetadata tags(stream);
  // A missing photometric tag counts as a mosaic, so such a file isn't taken for finished.
  // Otherwise the picture must be at least as wide as the sensor, or begin where the decoder would
  // look for its samples.
  return tags.readNumber(Tag::photometric, mosaic) != mosaic &&
         (tags.readNumber(Tag::imageWidth, 0) >= sensorWidth ||
          tags.readNumber(Tag::stripOffsets, 0) == file.samplesStart());
} catch (const DataError&) {
  return false;
}

/// An interrupted copy leaves zeros in place of what is missing. They may also fill a tile up, behind its end
/// marker.
bool lacksPartOfJpeg(std::span<const std::byte> bytes) {
  const std::string_view jpeg(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // If all bytes are zero, `find_last_not_of` returns `npos`, and adding 1 wraps it to 0, which
  // gives an empty text.
  const std::string_view filled = jpeg.substr(0, jpeg.find_last_not_of('\0') + 1);
  return !jpeg.starts_with("\xFF\xD8") || (filled.size() < jpeg.size() && !filled.ends_with("\xFF\xD9"));
}

/// LibRaw leaves the missing tiles of a DNG black without a word. Tells whether one lacks its beginning or
/// end, and throws `DataError` when the file ends before one.
bool lacksPartsOfTiles(const std::string& path) {
  constexpr std::uint16_t subDirectories = 330;
  constexpr int lossless = 7, lossy = 34892;
  CblFileStream stream(path);
  stream.openForReading();
  TiffMetadata tags(stream);
  const auto lacksParts = [&] {
    const bool isTiled = tags.directory().find(Tag::tileOffsets) != nullptr;
    const TiffEntry* place = tags.directory().find(isTiled ? Tag::tileOffsets : Tag::stripOffsets);
    // A nonzero subfile type marks a reduced or otherwise secondary picture, whose gaps don't
    // matter here.
    if (!place || tags.readNumber(Tag::newSubfileType, 0) != 0) return false;
    const TagEntry offsets = tags.readValue(*place);
    const TagEntry lengths =
        tags.readTag(isTiled ? Tag::tileByteCounts : Tag::stripByteCounts).value_or(TagEntry());
    const std::int64_t compression = tags.readNumber(Tag::compression, 1);
    const bool isJpeg = compression == lossless || compression == lossy;
    bool isIncomplete = false;
    for (std::size_t i = 0; i < offsets.count(); ++i) {
      const std::int64_t begin = offsets.wholeAt(i), length = lengths.wholeAt(i);
      const bool isInside = begin + length <= stream.size();
      // Only a tile beyond the end stops the conversion here; a strip that reaches beyond it isn't
      // looked into.
      if (isTiled && !isInside) throw DataError("the file is cut off");
      isIncomplete |= isJpeg && isInside && length > 0 && lacksPartOfJpeg(readBytesAt(stream, begin, length));
    }
    return isIncomplete;
  };
  if (lacksParts()) return true;
  // The sensor's samples are in the main directory or in the first below it.
  const auto below = tags.readTag(subDirectories);
  if (!below) return false;
  // `lacksParts` reads whichever directory `tags` stands on, so this has to come before the second
  // call.
  tags.setDirectory(tags.readDirectory(std::uint32_t(below->wholeAt())));
  return lacksParts();
}

std::vector<std::byte> psdHeader(const RawCameraRecord& camera) {
  constexpr int version = 1, channels = 3, depth = 16, rgb = 3, wholeFactor = 255;
  ByteWriter header(ByteOrder::big);
  header.bytes(std::as_bytes(std::span("8BPS", 4)));
  header.u16(version);
  // The format reserves these six bytes.
  header.u16(camera.isDamaged);
  header.u8(wholeFactor);
  header.u8(camera.hasValidCameraProfile);
  header.u16(std::uint16_t(std::lround(camera.whiteLevel * whiteLevelUnit)));
  header.u16(channels);
  header.i32(camera.height);
  header.i32(camera.width);
  header.u16(depth);
  header.u16(rgb);
  std::vector<std::byte> bytes = header.take();
  // The fields above take 26 bytes. The 14 zeros are three empty sections with lengths of 4 bytes
  // each and 2 bytes for "uncompressed".
  bytes.resize(psdHeaderSize);  // no colour table, resources, layers or compression
  return bytes;
}

// Holds only 128 rows of one channel in memory at a time. A failed write ends the loops through
// `isGood`, and `commitOver` then reports it; cancelling leaves by an exception before the commit.
void writePsdFile(const RawFile& raw, const RawCameraRecord& camera, const std::string& path,
                  Progress& progress, double firstShare) {
  constexpr int bandRows = 128;
  NewFile file(path);
  file.write(psdHeader(camera));
  Image<std::uint16_t> band(bandRows, camera.width, 1);
  for (int channel = 0; channel < 3; ++channel) {
    for (int top = 0; top < camera.height && file.isGood(); top += bandRows) {
      const double written = (channel + double(top) / camera.height) / 3;
      // Continues where decoding stopped: with a first share of 0.85, the start of the second
      // channel is at 0.85 + 0.15 / 3 = 0.9.
      if (progress.update(std::int64_t(std::lerp(firstShare, 1.0, written) * 1000), 1000))
        throw ReaderError(ReaderResult::cancelled);
      const auto rows = band.view().band(0, std::min(bandRows, camera.height - top));
      parallelRows(rows.rows, [&](int y) {
        raw.readPlane(top + y, channel, rows.row(y));
        // PSD samples have their high byte first.
        for (std::uint16_t& sample : rows.row(y)) sample = inByteOrder(sample, ByteOrder::big);
      });
      file.write(std::as_bytes(std::span(rows.data, rows.rowSamples() * std::size_t(rows.rows))));
    }
  }
  if (!file.commitOver()) throw ReaderError(ReaderResult::diskFull);
}

// Gives an empty bitmap for other channel counts and when the data is shorter than the size
// claims, so the copy below stays within `bytes`.
Bitmap bitmapOfPixels(std::span<const std::byte> bytes, int width, int height, int channels) {
  const std::size_t rowBytes = std::size_t(width) * std::size_t(channels);
  if ((channels != 1 && channels != 3) || bytes.size() < rowBytes * std::size_t(height)) return {};
  Bitmap bitmap(width, height, 8 * channels);
  for (int y = 0; y < bitmap.height(); ++y)
    std::ranges::copy(bytes.subspan(y * rowBytes, rowBytes), std::as_writable_bytes(bitmap.row(y)).begin());
  return bitmap;
}

}  // namespace

std::optional<RawCameraRecord> identifyRawFile(const std::string& path) {
  using enum EblImageFileType;
  constexpr std::uint16_t jpegStart = 0xFFD8;
  // LibRaw knows some files by their length alone, so it isn't shown those of other formats.
  const EblImageFileType named = imageTypeOfFile(path);
  if (named == jpeg2000 || named == photoCd || named == psd || hasExtension(path, "iri")) return std::nullopt;
  CblFileStream stream(path);
  // Set before the first read, so that the two bytes compare as 0xFFD8 on every machine.
  stream.setByteOrder(ByteOrder::big);
  if (!stream.openForReading() || stream.readU16() == jpegStart) return std::nullopt;

  const auto file = RawFile::open(path);
  if (!file) return std::nullopt;
  const bool hasMosaic = file->hasMosaic();
  RawCameraRecord camera = file->identify();
  if (camera.width <= 0 || camera.height <= 0) return std::nullopt;
  // A camera file's extension or DNG content is enough. Anything else must hold a mosaic and not
  // be a finished picture.
  if (named != cameraRaw && !file->isDng() && (!hasMosaic || isFinishedTiff(stream, *file, camera.width)))
    return std::nullopt;
  return camera;
}

ReaderResult convertRawToPsdFile(const std::string& rawPath, const std::string& psdPath, Progress& progress) {
  constexpr double decodingShare = 0.85;
  return resultOf([&] {
    auto camera = identifyRawFile(rawPath);
    const auto raw = camera ? RawFile::open(rawPath) : nullptr;
    if (!raw) throw ReaderError(ReaderResult::badData);
    // Comes before the slow decoding, so a file cut off before one of its tiles fails early.
    const bool isIncomplete = raw->isDng() && lacksPartsOfTiles(rawPath);
    raw->decode(progress, decodingShare);
    // Only these two values are taken over from the decoder; the rest stays as identified, which
    // is what the cached header is later compared with.
    camera->whiteLevel = raw->camera().whiteLevel;
    camera->isDamaged = raw->camera().isDamaged || isIncomplete;
    writePsdFile(*raw, *camera, psdPath, progress, decodingShare);
  });
}

// Takes just the white level and the damage from the file, builds the header that the writer would
// have made with them, and demands that all 40 bytes agree. Another size or profile flag therefore
// makes it unusable.
std::optional<RawCameraRecord> readConvertedCamera(const std::string& psdPath,
                                                   const RawCameraRecord& camera) {
  CblFileStream file(psdPath);
  const std::int64_t size = psdHeaderSize + std::int64_t(camera.width) * camera.height * 3 * 2;
  if (!file.openForReading() || file.size() != size) return std::nullopt;
  const std::vector<std::byte> header = readBytesAt(file, 0, psdHeaderSize);
  const int level = ByteReader(std::span(header).subspan(whiteLevelPosition), ByteOrder::big).u16();
  RawCameraRecord expected = camera;
  // A stored level of 0 or above 16384 is changed by the clamp, so the rebuilt header differs and
  // the file is refused.
  expected.whiteLevel = double(std::clamp(level, 1, whiteLevelUnit)) / whiteLevelUnit;
  expected.isDamaged = ByteReader(std::span(header).subspan(damagePosition)).u16() != 0;
  return header == psdHeader(expected) ? std::optional(expected) : std::nullopt;
}

Bitmap readEmbeddedPicture(const std::string& path, int minimumSize) try {
  const auto file = RawFile::open(path);
  const libraw_thumbnail_t* picture = file ? file->unpackThumbnail() : nullptr;
  if (!picture) return {};
  // The bytes are only viewed, not copied, so `file` has to stay open until the bitmap is made.
  const auto bytes = std::as_bytes(std::span(picture->thumb, picture->tlength));
  if (picture->tformat == LIBRAW_THUMBNAIL_JPEG) return readJpegBitmap(bytes, minimumSize);
  if (picture->tformat != LIBRAW_THUMBNAIL_BITMAP) return {};
  return bitmapOfPixels(bytes, picture->twidth, picture->theight, picture->tcolors);
} catch (const DataError&) {
  return {};
}

bool decodeRawIntoBitmap(const std::string& path, Bitmap& target) try {
  const auto raw = RawFile::open(path, RawFile::Size::half);
  if (!raw) return false;
  Progress unwatched;
  raw->decode(unwatched, 1);
  // Uses the decoded size, which at half size is smaller than the camera's.
  Image<std::uint16_t> samples(raw->decodedHeight(), raw->decodedWidth(), 3);
  parallelRows(samples.rows(), [&](int y) {
    for (int channel = 0; channel < 3; ++channel)
      raw->readPlane(y, channel, samples.view().plane(y, channel));
  });
  // The preview is brought to the target's depth first, then stretched over all of it.
  const Bitmap picture =
      convertBitmapDepth(developRawPreview(raw->camera(), samples.view()), target.bitsPerPixel());
  stretchDibIntoDib(picture, picture.bounds(), target, target.bounds());
  return true;
} catch (const DataError&) {
  return false;
}
