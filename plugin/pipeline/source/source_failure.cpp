#include "pipeline/source/source_failure.h"

#include <unistd.h>

#include <cerrno>

#include "imagefiles/image_files.h"
#include "imagefiles/tags/tag_numbers.h"
#include "platform/files/paths.h"
#include "platform/files/write_error.h"
#include "platform/outcome.h"
#include "platform/string_table.h"

namespace {

[[noreturn]] void fail(const std::string& path, const std::string& reason) {
  throw WorkFailed(fillText(Text::cannotReadPicture, {path, reason}));
}

std::string colorModelKind(std::int64_t photometric) {
  switch (photometric) {
    case 0:
      return stringText(Text::tiffWhiteIsZero);
    case 3:
      return stringText(Text::tiffWithPalette);
    case 5:
      return stringText(Text::tiffInCmyk);
    case 6:
      return stringText(Text::tiffInYCbCr);
    case 8:
    case 9:
    case 10:
      return stringText(Text::tiffInLab);
    default:
      return {};
  }
}

std::string compressionName(std::int64_t compression) {
  switch (compression) {
    case 2:
    case 3:
    case 4:
      return "CCITT";
    case 6:
    case 7:
      return "JPEG";
    case 8:
    case 32946:
      return "ZIP";
    case 32773:
      return "PackBits";
    default:
      return {};
  }
}

/// What it is about a sound TIFF file that the reader refuses; empty when its tags don't tell.
std::string kindOfRefusedTiff(ReaderResult result, CblImageReader& reader) {
  const auto number = [&](std::uint16_t tag) -> std::int64_t {
    const auto value = reader.readTagValue(tag, 0);
    return value && value->count() > 0 ? value->wholeAt() : -1;
  };
  if (result == ReaderResult::badColorModel) return colorModelKind(number(Tag::photometric));
  if (result == ReaderResult::badPlanes)
    return stringText(number(Tag::tileWidth) > 0 ? Text::tiffInTiles : Text::tiffInPlanes);
  constexpr int signedSamples = 2, floatSamples = 3;
  const std::int64_t format = number(Tag::sampleFormat);
  if (result == ReaderResult::badDepth && (format == signedSamples || format == floatSamples))
    return stringText(Text::tiffWithSignOrFraction);
  if (const auto depths = reader.readTagValue(Tag::bitsPerSample, 0);
      result == ReaderResult::badDepth && depths &&
      std::int64_t(depths->count()) != std::max<std::int64_t>(number(Tag::samplesPerPixel), 1))
    return "ohne eine eigene Angabe der Bit-Tiefe für jeden Kanal";
  if (result == ReaderResult::badDepth && number(Tag::bitsPerSample) > 0)
    return fillText(Text::tiffWithDepth, {std::to_string(number(Tag::bitsPerSample))});
  if (result != ReaderResult::badCompression) return {};
  const std::string name = compressionName(number(Tag::compression));
  return name.empty() ? name : fillText(Text::tiffWithCompression, {name});
}

bool isBigTiff(const std::string& path) {
  constexpr int bigTiffVersion = 43;
  CblFileStream stream(path);
  if (!stream.openForReading() || !stream.readByteOrderMark()) return false;
  stream.seek(2, SeekFrom::start);
  return stream.readU16() == bigTiffVersion;
}

std::string reasonOf(ReaderResult result, CblImageReader& reader) {
  if (isBigTiff(reader.path())) return fillText(Text::unsupportedTiff, {"im Format BigTIFF"});
  if (result == ReaderResult::failed || result == ReaderResult::badData)
    return stringText(Text::fileIsDamaged);
  if (reader.isCameraRaw() && result == ReaderResult::diskFull)
    return fillText(Text::noRoomInRawCache, {stringText(textWithId(int(result)))});
  const EblImageFileType type = imageTypeOfFile(reader.path());
  if (type == EblImageFileType::jpeg && result == ReaderResult::badColorModel)
    return stringText(Text::unsupportedCmykJpeg);
  const std::string kind = type == EblImageFileType::tiff ? kindOfRefusedTiff(result, reader) : "";
  return kind.empty() ? stringText(textWithId(int(result))) : fillText(Text::unsupportedTiff, {kind});
}

}  // namespace

void failToOpen(const std::string& path) {
  if (access(path.c_str(), R_OK) != 0) {
    const int error = errno;
    fail(path, error == ENOENT ? stringText(Text::pictureIsMissing) : describeSystemError(error));
  }
  const bool isRaw = imageTypeOfFile(path) == EblImageFileType::cameraRaw;
  fail(path,
       fillText(isRaw ? Text::unsupportedCameraRaw : Text::unknownFileKind, {splitPath(path).extension}));
}

void failAsChanged(const std::string& path) {
  fail(path, stringText(Text::fileHasChanged));
}

void checkReaderResult(ReaderResult result, CblImageReader& reader) {
  if (result == ReaderResult::cancelled) throw WorkCancelled();
  if (result != ReaderResult::done) fail(reader.path(), reasonOf(result, reader));
}
