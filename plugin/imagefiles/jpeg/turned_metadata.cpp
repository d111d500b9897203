/*
 * Brings the EXIF, Photoshop and XMP segments before a JPEG picture into line with turned pixels
 * or a new orientation code. ExifEditor parses a copy of its segment once and patches the segment
 * itself at the positions it found, so these must stay valid while it works. Thumbnails from EXIF
 * and from Photoshop share one step, which decodes, turns and compresses them again within a limit
 * of bytes. Damaged contents or a lack of room end in a DataError, and by then part of the segment
 * may already be changed.
 */
#include "imagefiles/jpeg/turned_metadata.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/jpeg/jpeg_segments.h"
#include "imagefiles/tags/appended_directory.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "imaging/resampling/orient_rows.h"
#include "platform/byte_reader.h"

namespace {

// Positions in the TIFF block count from behind the identifier, so this is added wherever one
// becomes a place in the segment.
constexpr std::size_t exifBlockStart = JpegSegments::exifIdentifier.size();
constexpr std::size_t tiffEntryBytes = 12, tiffEntryTagBytes = 2;

/// The best rendition that takes no more than `room` bytes.
SegmentBytes turnedThumbnail(std::span<const std::byte> jpeg, const OrientationEntry& steps,
                             std::size_t room) {
  const Bitmap turned = orientBitmap(readJpegBitmap(jpeg), steps);
  // Each pass compresses the same turned bitmap, so the losses of one quality don't add to those
  // of the next.
  for (const int quality : {92, 85, 75, 60, 40}) {
    SegmentBytes bytes = writeJpegBitmap(turned, quality);
    if (bytes.size() <= room) return bytes;
  }
  throw DataError("no room for the turned thumbnail");
}

void overwrite(SegmentBytes& bytes, std::size_t position, std::span<const std::byte> with) {
  if (position + with.size() > bytes.size()) throw DataError("offset lies outside the segment");
  std::ranges::copy(with, bytes.begin() + std::ptrdiff_t(position));
}

/// Reads from a copy of the segment as it was, and writes into the segment itself.
class ExifEditor {
 public:
  explicit ExifEditor(SegmentBytes& exif) : exif_(exif), stream_(exif), tags_(stream_, exifBlockStart) {
    // At most two directories are read: the first describes the picture, the second its thumbnail.
    directories_ = tags_.readDirectoryChain(2);
    if (directories_.empty()) throw DataError("EXIF data without a directory");
  }

  void setOrientation(int code) {
    for (const TiffDirectory& directory : directories_) {
      if (const TiffEntry* entry = directory.find(Tag::orientation))
        write(entry->position, orientationEntryBytes(code));
    }
    // A missing entry already means 1. So setOrientation(1) never appends anything, and the parsed
    // positions still hold for the calls that follow it in turnExifSegment.
    if (code != 1 && !directories_.front().find(Tag::orientation)) addOrientation(code);
  }

  void exchangeSizes() {
    for (const TiffDirectory& directory : directories_)
      exchange(directory, Tag::imageWidth, Tag::imageLength);
    if (const auto camera = tags_.readSubDirectory(Tag::exifPointer))
      exchange(*camera, Tag::pixelXDimension, Tag::pixelYDimension);
  }

  void turnThumbnail(const OrientationEntry& steps) {
    if (directories_.size() < 2) return;
    // Strips hold plain pixels, which can't be decoded as a JPEG picture.
    if (directories_[1].find(Tag::stripOffsets)) throw DataError("the thumbnail isn't compressed");
    const TiffEntry* startTag = directories_[1].find(Tag::jpegData);
    const TiffEntry* lengthTag = directories_[1].find(Tag::jpegDataLength);
    if (!startTag || !lengthTag) return;
    const auto length = std::size_t(tags_.readValue(*lengthTag).wholeAt());
    if (length == 0) return;
    const auto position = std::size_t(tags_.readValue(*startTag).wholeAt());
    ByteReader block{std::span(exif_).subspan(exifBlockStart)};
    block.seek(position);
    const auto old = block.bytes(length);
    // It may grow only where nothing stands behind it.
    const std::size_t start = exifBlockStart + position;
    // In front of other data the limit is the old length; at the end it is whatever the segment
    // may still hold from `start` on. The turned picture must be finished before the resize below,
    // because `old` points into exif_.
    const SegmentBytes turned =
        turnedThumbnail(old, steps, block.atEnd() ? JpegSegment::longestContents - start : length);
    // A last thumbnail takes the segment's end with it, whether it grows or shrinks. Elsewhere a
    // shorter one leaves old bytes behind it, which the new length excludes.
    if (block.atEnd()) exif_.resize(start + turned.size());
    overwrite(exif_, start, turned);

    // The whole entry is written, so it becomes a u32 whatever type it had before.
    ByteWriter entry = entryStart(Tag::jpegDataLength, TagType::u32);
    entry.u32(std::uint32_t(turned.size()));
    write(lengthTag->position, entry.written());
  }

 private:
  ByteWriter entryStart(std::uint16_t tag, TagType type) const {
    ByteWriter entry(tags_.byteOrder());
    entry.u16(tag);
    entry.u16(std::uint16_t(type));
    entry.u32(1);
    return entry;
  }

  SegmentBytes orientationEntryBytes(int code) const {
    ByteWriter entry = entryStart(Tag::orientation, TagType::u16);
    entry.u16(std::uint16_t(code));
    // A u16 fills only the first half of the four value bytes.
    entry.u16(0);
    return entry.take();
  }

  // Gives the entry as it was before any write, which exchange relies on.
  std::span<const std::byte> storedEntry(const TiffEntry& entry) const {
    ByteReader segment(stream_.contents());
    segment.seek(exifBlockStart + entry.position);
    return segment.bytes(tiffEntryBytes);
  }

  void write(std::size_t position, std::span<const std::byte> bytes) {
    overwrite(exif_, exifBlockStart + position, bytes);
  }

  // Type, count and value change places while both tags stay, so the order of tags is kept. A
  // width of 4000 as u16 and a length of 3000 as u32 become a width of 3000 as u32 and a length of
  // 4000 as u16.
  void exchange(const TiffDirectory& directory, std::uint16_t oneTag, std::uint16_t otherTag) {
    const TiffEntry *one = directory.find(oneTag), *other = directory.find(otherTag);
    if (!one || !other) return;
    write(one->position + tiffEntryTagBytes, storedEntry(*other).subspan(tiffEntryTagBytes));
    write(other->position + tiffEntryTagBytes, storedEntry(*one).subspan(tiffEntryTagBytes));
  }

  void addOrientation(int code) {
    ByteWriter value;
    value.u16(std::uint16_t(code));
    const TagEntry tag{Tag::orientation, TagType::u16, value.take()};
    // The block comes from exif_ and not from the copy, so that entries setOrientation has just
    // overwritten keep their new code.
    const SegmentBytes block = withAppendedTags({exif_.begin() + exifBlockStart, exif_.end()}, {&tag, 1});
    exif_.resize(exifBlockStart + block.size());
    write(0, block);
  }

  SegmentBytes& exif_;
  // tags_ reads through this stream, so it has to be declared, and thereby built, first.
  CblMemoryStream stream_;
  TiffMetadata tags_;
  std::vector<TiffDirectory> directories_;
};

/// The resource's length, its header with the new sizes, and the turned picture.
SegmentBytes turnedThumbnailResource(std::span<const std::byte> data, const OrientationEntry& steps,
                                     std::size_t room) {
  constexpr std::size_t headerBytes = 28;
  ByteReader in(data, ByteOrder::big);
  const std::uint32_t format = in.u32();
  std::uint32_t width = in.u32(), height = in.u32();
  if (steps.turn) std::swap(width, height);
  in.seek(headerBytes);
  // One byte of the room is held back for the padding at the end.
  const SegmentBytes jpeg = turnedThumbnail(data.subspan(headerBytes), steps, room - headerBytes - 1);
  // Rows of 24-bit pixels are filled up to a multiple of four bytes: a width of 90 needs 270 and
  // gets 272.
  const std::uint32_t rowBytes = (24 * width + 31) / 32 * 4;

  ByteWriter out(ByteOrder::big);
  // The leading length counts neither itself nor the padding byte.
  for (const std::uint32_t value : {std::uint32_t(headerBytes + jpeg.size()), format, width, height, rowBytes,
                                    rowBytes * height, std::uint32_t(jpeg.size())})
    out.u32(value);
  out.bytes(data.subspan(headerBytes - 4, 4));
  out.bytes(jpeg);
  out.zeros(jpeg.size() % 2);
  return out.take();
}

}  // namespace

SegmentBytes newExifSegment(int code) {
  CblTagDirectory tags;
  tags.putTagBytes(Tag::orientation, code);
  tags.selectTag(Tag::orientation);
  ByteWriter segment;
  segment.characters(JpegSegments::exifIdentifier);
  segment.bytes(tags.writeTiffBlock(ByteOrder::big));
  return segment.take();
}

void setExifOrientation(SegmentBytes& exif, int code) {
  ExifEditor(exif).setOrientation(code);
}

void turnExifSegment(SegmentBytes& exif, const OrientationEntry& steps) {
  ExifEditor editor(exif);
  editor.setOrientation(1);
  if (steps.turn) editor.exchangeSizes();
  editor.turnThumbnail(steps);
}

void turnResourceSegment(SegmentBytes& resources, const OrientationEntry& steps) {
  // `sizeof` includes the closing zero, which stands in the segment too.
  constexpr std::size_t identifierBytes = sizeof "Photoshop 3.0", lengthBytes = 4;
  if (resources.size() < identifierBytes) return;
  for (const int id : {ImageResourceId::thumbnail, ImageResourceId::thumbnailWithRedAndBlueSwapped}) {
    const auto resource = findImageResource(std::span(resources).subspan(identifierBytes), id);
    if (!resource) continue;
    const SegmentBytes& data = resource->data;
    // The room is what the segment can hold beside everything but this resource's old data.
    const SegmentBytes turned =
        turnedThumbnailResource(data, steps, JpegSegment::longestContents - resources.size() + data.size());
    // `data` is a vector of its own, so its place in the segment has to be found by its bytes.
    const auto old =
        std::search(resources.begin() + identifierBytes, resources.end(), data.begin(), data.end());
    auto end = old == resources.end() ? old : old + std::ssize(data);
    // Data of odd length has a padding byte behind it. It goes as well, since the new resource
    // brings its own.
    if (data.size() % 2 != 0 && end != resources.end()) ++end;
    resources.insert(resources.erase(old - lengthBytes, end), turned.begin(), turned.end());
  }
}

void setXmpOrientation(SegmentBytes& xmp, int code) {
  const std::string_view text = ByteReader(xmp).characters(xmp.size());
  for (const std::string_view before : {"tiff:Orientation=\"", "tiff:Orientation='", "<tiff:Orientation>"}) {
    const std::size_t found = text.find(before), digit = found + before.size();
    // One digit replaces another, so nothing moves; `code` must therefore have a single digit.
    if (found != text.npos && digit < text.size() && text[digit] >= '0' && text[digit] <= '9')
      xmp[digit] = std::byte('0' + code);
  }
}
