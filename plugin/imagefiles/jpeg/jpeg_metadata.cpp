/*
 * Walks through the segments in front of the first scan and collects size, resolution, tag blocks,
 * colour profile and image resources, without decoding a pixel. readJpegMetadata reads one segment
 * at a time into a buffer and hands it to a MetadataCollector, which chooses by marker what to do
 * with it. The buffer is used again for the next segment, so the collector copies bytes or keeps
 * stream positions. finish() comes last and refuses data in which no supported frame header was
 * found.
 */
#include "imagefiles/jpeg/jpeg_metadata.h"

#include <cmath>
#include <span>
#include <string_view>

#include "platform/byte_reader.h"
#include "platform/text.h"

using namespace std::string_view_literals;

namespace {

/// Second bytes of the markers.
enum Marker : std::uint8_t {
  standalone = 0x01,
  baseline = 0xC0,
  extended = 0xC1,
  progressive = 0xC2,
  arithmetic = 0xC9,
  arithmeticProgressive = 0xCA,
  firstRestart = 0xD0,
  startOfImage = 0xD8,
  endOfImage = 0xD9,
  startOfScan = 0xDA,
  app0 = 0xE0,
  app1 = 0xE1,
  app2 = 0xE2,
  app6 = 0xE6,
  app13 = 0xED,
};

std::uint8_t nextByte(CblFileStream& stream) {
  std::uint8_t byte = 0;
  if (stream.read(&byte, 1) != 1) throw DataError("JPEG data end before the picture");
  return byte;
}

/// The next marker, wherever it stands: damaged files have other bytes in front of it.
std::uint8_t nextMarker(CblFileStream& stream) {
  std::uint8_t byte = 0;
  // FF 00 is a data byte and further FFs are padding, so 12 FF 00 FF FF E1 gives E1.
  while (byte == 0) {
    while (nextByte(stream) != 0xFF) {
    }
    while ((byte = nextByte(stream)) == 0xFF) {
    }
  }
  return byte;
}

class MetadataCollector {
 public:
  void take(std::uint8_t marker, std::int64_t position, std::span<const std::byte> contents) {
    ByteReader segment(contents, ByteOrder::big);
    const std::string_view text = segment.characters(contents.size());
    segment.seek(0);
    switch (marker) {
      case baseline:
      case extended:
      case progressive:
      case arithmetic:
      case arithmeticProgressive:
        takeHeader(segment);
        break;
      case app0:
        // 12 bytes reach to the end of both densities: identifier 5, version 2, unit 1 and twice 2
        // for the densities.
        if (text.starts_with("JFIF\0"sv) && text.size() >= 12) takeDensity(segment);
        break;
      case app1:
        // A block that is too long for one segment goes on in others that begin alike.
        if (metadata_.exif.position == 0) metadata_.exif = tagBlock("Exif\0"sv, position, text);
        break;
      case app2:
        takeProfile(text, contents);
        break;
      case app6:
        metadata_.printIm = tagBlock("EPPIM\0"sv, position, text);
        break;
      case app13:
        takeImageResources(text, contents);
        break;
      default:
        break;
    }
  }

  JpegMetadata finish() {
    // Frame types that take() does not list, such as the lossless C3, leave the count at 0 and end
    // here.
    if (metadata_.header.channels == 0) throw DataError("JPEG picture of an unknown kind");
    return std::move(metadata_);
  }

 private:
  // The tags begin behind 6 bytes of identifier and padding: contents at 6 in the stream give
  // position 12. Without the identifier, or without a byte behind it, the result is an empty block
  // with position 0.
  static TagBlock tagBlock(std::string_view identifier, std::int64_t position, std::string_view text) {
    constexpr int headerStart = 6;
    const bool found = equalsIgnoringCase(text.substr(0, identifier.size()), identifier);
    if (!found || text.size() <= headerStart) return {};
    return {position + headerStart, std::int64_t(text.size()) - headerStart};
  }

  void takeHeader(ByteReader segment) {
    metadata_.header.depth = segment.u8();
    metadata_.header.height = segment.u16();
    metadata_.header.width = segment.u16();
    metadata_.header.channels = segment.u8();
  }

  void takeDensity(ByteReader segment) {
    constexpr int perInch = 1, perCentimeter = 2;
    segment.seek(7);
    const int unit = segment.u8(), density = segment.u16();
    int resolution = 0;
    if (unit == perInch) resolution = density;
    // 100 per centimetre become 254 per inch, and 118 become 300.
    if (unit == perCentimeter) resolution = int(std::lround(density * 2.54));
    if (resolution > 0) metadata_.resolution = resolution;
  }

  void takeProfile(std::string_view text, std::span<const std::byte> contents) {
    constexpr auto identifier = "ICC_PROFILE\0"sv;
    if (!text.starts_with(identifier)) return;  // cameras keep other things in such segments too
    // 12 bytes of identifier and two counters come before the profile; a segment with nothing
    // behind them discards what was joined so far.
    if (text.size() <= identifier.size() + 2) return releaseProfile();
    const auto sequence = std::uint8_t(contents[identifier.size()]);
    const auto total = std::uint8_t(contents[identifier.size() + 1]);
    appendIccChunk(contents.subspan(identifier.size() + 2), sequence, total);
  }

  /// A profile must arrive in order and without gaps.
  void appendIccChunk(std::span<const std::byte> bytes, int sequence, int total) {
    if (iccLast_ == 0) iccTotal_ = total;
    // Counting starts at 1. After a gap iccLast_ is 0 again, so later chunks are refused too until
    // another chunk 1 comes.
    if (sequence != iccLast_ + 1 || total != iccTotal_) return releaseProfile();
    metadata_.profile.insert(metadata_.profile.end(), bytes.begin(), bytes.end());
    iccLast_ = sequence;
  }

  void releaseProfile() {
    metadata_.profile.clear();
    iccLast_ = 0;
  }

  /// Resources that are too long for one segment go on in the next one, behind the same identifier.
  void takeImageResources(std::string_view text, std::span<const std::byte> contents) {
    constexpr auto identifier = "Photoshop 3.0\0"sv;
    std::vector<std::byte>& resources = metadata_.imageResources;
    const bool continues = !resources.empty();
    if (continues && !text.starts_with(identifier)) return;
    const std::size_t first = continues ? identifier.size() : text.find("8BIM");
    // When the first segment has no 8BIM, find() gives npos, which is larger than any size.
    if (first > text.size()) return;
    resources.insert(resources.end(), contents.begin() + std::ptrdiff_t(first), contents.end());
  }

  JpegMetadata metadata_;
  int iccLast_ = 0, iccTotal_ = 0;
};

/// Tells whether there is at least one bit for each block of 8 x 8 pixels. Without it a few bytes could claim
/// a picture that takes minutes and all memory.
bool canHoldPicture(std::int64_t bytes, const JpegHeader& header) {
  // Both sides are rounded up to whole blocks: 61 x 45 gives 8 * 6 = 48 blocks and needs 6 bytes,
  // while 65000 x 65000 needs more than 8 million.
  const std::int64_t blocks = (std::int64_t(header.width) + 7) / 8 * ((std::int64_t(header.height) + 7) / 8);
  return blocks <= bytes * 8;
}

}  // namespace

JpegMetadata readJpegMetadata(CblFileStream& stream, std::int64_t start) {
  stream.seek(start, SeekFrom::start);
  if (nextByte(stream) != 0xFF || nextByte(stream) != startOfImage) throw DataError("no JPEG data");
  MetadataCollector collector;
  std::vector<std::byte> contents;
  for (std::uint8_t marker = nextMarker(stream); marker != startOfScan; marker = nextMarker(stream)) {
    if (marker == endOfImage) throw DataError("JPEG data without a picture");
    // These markers stand alone, so the two bytes behind them must not be taken for a length.
    if (marker == standalone || (marker >= firstRestart && marker <= startOfImage)) continue;
    int length = nextByte(stream) << 8;
    length |= nextByte(stream);
    // The length counts its own two bytes: 2 is an empty segment, and less would make the
    // subtraction below wrap around.
    if (length < 2) throw DataError("JPEG segment without a length");
    contents.resize(std::size_t(length) - 2);
    // Counted from the start of the stream, not of the JPEG data, so that a tag block can be
    // opened without knowing `start`.
    const std::int64_t position = stream.tell();
    if (stream.read(contents.data(), contents.size()) != contents.size()) {
      throw DataError("JPEG segment is cut off");
    }
    collector.take(marker, position, contents);
  }
  JpegMetadata metadata = collector.finish();
  if (!canHoldPicture(stream.size() - start, metadata.header)) throw DataError("JPEG picture is cut off");
  return metadata;
}
