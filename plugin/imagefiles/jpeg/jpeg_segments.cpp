#include "imagefiles/jpeg/jpeg_segments.h"

#include <algorithm>

#include "imagefiles/read_bytes.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "platform/files/new_file.h"

namespace {

constexpr std::uint16_t jpegFileStart = 0xFFD8;
constexpr std::int64_t jpegSegmentHeader = 4;

/// The entries of the index of further pictures, within the contents of its segment.
struct PictureEntries {
  static constexpr std::string_view identifier{"MPF\0", 4};
  static constexpr std::size_t size = 16, lengthField = 4, offsetField = 8;

  explicit PictureEntries(const std::vector<std::byte>& contents) {
    constexpr std::uint16_t entriesTag = 0xB002;
    CblMemoryStream stream(contents);
    const TiffMetadata tags(stream, identifier.size());
    order = tags.byteOrder();
    const TiffEntry* entries = tags.directory().find(entriesTag);
    if (!entries) return;
    first = identifier.size() + ByteReader(entries->field, order).u32();
    end = first + entries->byteLength();
  }

  ByteOrder order;
  std::size_t first = 0, end = 0;
};

std::int64_t writtenLengthOf(const JpegSegment& segment) {
  return jpegSegmentHeader + std::int64_t(segment.newContents ? segment.newContents->size() : segment.length);
}

}  // namespace

JpegSegments::JpegSegments(CblFileStream& stream) : stream_(stream) {
  constexpr std::uint8_t fill = 0xFF, lowestMarker = 0xC0, firstRestart = 0xD0, endOfImage = 0xD9,
                         startOfScan = 0xDA;
  constexpr std::size_t mostSegments = 0xFFFF, longestIdentifier = 16;
  if (ByteReader(readBytesAt(stream, 0, 2), ByteOrder::big).u16() != jpegFileStart)
    throw DataError("no JPEG data");
  std::int64_t position = 2;
  for (std::size_t steps = 0; steps < mostSegments; ++steps) {
    const auto count =
        std::min<std::int64_t>(jpegSegmentHeader + longestIdentifier, stream.size() - position);
    const std::vector<std::byte> bytes = readBytesAt(stream, position, std::uint64_t(count));
    ByteReader in(bytes, ByteOrder::big);
    const std::uint8_t mark = in.u8(), marker = in.u8();
    if (mark != fill || marker < lowestMarker || (marker >= firstRestart && marker <= endOfImage)) break;
    if (marker == startOfScan) {
      scanPosition_ = position;
      return;
    }
    if (marker == fill) {
      ++position;
      continue;
    }
    const std::size_t lengthField = in.u16();
    if (lengthField < 2) break;
    const std::size_t length = lengthField - 2;
    list.push_back({marker, position + jpegSegmentHeader, length,
                    std::string(in.characters(std::min(length, longestIdentifier)))});
    position += writtenLengthOf(list.back());
  }
  throw DataError("JPEG segments are damaged");
}

std::vector<std::byte> JpegSegments::readContents(const JpegSegment& segment) const {
  return segment.newContents ? *segment.newContents : readBytesAt(stream_, segment.position, segment.length);
}

JpegSegment* JpegSegments::findExif() {
  const auto found = std::ranges::find_if(
      list, [](const JpegSegment& segment) { return segment.is(JpegMarker::app1, exifIdentifier); });
  return found == list.end() ? nullptr : &*found;
}

JpegSegment* JpegSegments::findPictureIndex() {
  const auto found = std::ranges::find_if(list, [](const JpegSegment& segment) {
    return segment.is(JpegMarker::app2, PictureEntries::identifier);
  });
  return found == list.end() ? nullptr : &*found;
}

std::int64_t JpegSegments::secondPicturePosition() try {
  JpegSegment* index = findPictureIndex();
  if (!index) return stream_.size();
  const std::vector<std::byte> contents = readContents(*index);
  const PictureEntries entries(contents);
  ByteReader in(contents, entries.order);
  in.seek(entries.first + PictureEntries::size + PictureEntries::offsetField);
  return index->position + std::int64_t(PictureEntries::identifier.size() + in.u32());
} catch (const DataError&) {
  return 0;
}

/// Nobody notes this place. Searching for the end mark means reading the whole file, so the place where it
/// mostly stands comes first.
std::int64_t JpegSegments::endOfPixels() {
  constexpr std::uint16_t endOfImage = 0xFFD9;
  const std::int64_t likely = std::min(secondPicturePosition(), stream_.size());
  const auto isEnd = [&] {
    return ByteReader(readBytesAt(stream_, likely - 2, 2), ByteOrder::big).u16() == endOfImage;
  };
  if (likely > scanPosition_ + 2 && isEnd()) return likely;
  return findBytes(stream_, scanPosition_, "\xFF\xD9").value_or(stream_.size());
}

/// The index counts its offsets from its own place. The first picture has none, and its length changes.
void JpegSegments::moveFurtherPictures() try {
  JpegSegment* index = findPictureIndex();
  if (!index) return;
  std::int64_t before = 2, behind = 0;
  for (const JpegSegment& segment : list) (&segment < index ? before : behind) += writtenLengthOf(segment);
  const std::int64_t growth = before + behind - scanPosition_;
  const std::int64_t growthBehind = behind - (scanPosition_ - index->position + jpegSegmentHeader);

  const std::vector<std::byte> contents = readContents(*index);
  const PictureEntries entries(contents);
  ByteReader in(contents, entries.order);
  ByteWriter out(entries.order);
  out.bytes(contents);
  for (std::size_t entry = entries.first; entry + PictureEntries::size <= entries.end;
       entry += PictureEntries::size) {
    in.seek(entry + PictureEntries::lengthField);
    const std::uint32_t length = in.u32(), offset = in.u32();
    if (offset != 0) out.replace(entry + PictureEntries::offsetField, std::uint32_t(offset + growthBehind));
    if (entry == entries.first && length != 0)
      out.replace(entry + PictureEntries::lengthField, std::uint32_t(length + growth));
  }
  index->newContents = out.take();
} catch (const DataError&) {
  // An index that can't be read leads nowhere, before or after.
}

void JpegSegments::write(int source, NewFile& file) {
  moveFurtherPictures();
  writeSegments(file);
  file.writeFrom(source, scanPosition_, stream_.size() - scanPosition_);
}

void JpegSegments::writeSegments(NewFile& file) const {
  ByteWriter start(ByteOrder::big);
  start.u16(jpegFileStart);
  file.write(start.written());
  for (const JpegSegment& segment : list) {
    const std::vector<std::byte> contents = readContents(segment);
    if (contents.size() > JpegSegment::longestContents) throw DataError("too long for a JPEG segment");
    ByteWriter out(ByteOrder::big);
    out.u16(0xFF00 | segment.marker);
    out.u16(std::uint16_t(contents.size() + 2));
    out.bytes(contents);
    file.write(out.written());
  }
}
