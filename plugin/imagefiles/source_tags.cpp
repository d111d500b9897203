/*
 * Collects the tags of a JPEG or TIFF file in one flat directory. The first bytes decide the way:
 * in a JPEG file the segments are searched for the EXIF block, which is itself a TIFF structure,
 * so both ways end in `readTiffTagsFromStream`. There a `TagCollector` takes the directory of the
 * wanted page and follows its pointers. Damage to single tags doesn't stop it: the rest is still
 * read, and the result names the first damage. Each entry point empties the tags first, so none of
 * an earlier picture remain.
 */
#include "imagefiles/source_tags.h"

#include <set>

#include "imagefiles/tag_numbers.h"
#include "imagefiles/tiff_metadata.h"
#include "platform/text.h"

namespace {

/// Takes over a directory and the ones below it.
class TagCollector {
 public:
  // Keeps references to the tags and the file, so both must outlive the collector.
  TagCollector(CblTagDirectory& tags, const TiffMetadata& file, std::int64_t fileSize)
      : tags_(tags), file_(file), bytesLeft_(std::uint64_t(fileSize)) {}

  TagReadResult result() const { return result_; }

  void readIfdIntoDirectory(const TiffDirectory& directory) {
    // A pointer may lead back to a directory already read; without this check such a loop would
    // never end.
    if (!visited_.insert(directory.position).second) return;
    for (const TiffEntry& entry : directory.entries) {
      if (entry.tag == Tag::exifPointer || entry.tag == Tag::gpsPointer) {
        readSubDirectory(entry);
      } else if (entry.tag != Tag::interoperabilityPointer && entry.tag != Tag::infraredPosition) {
        readTag(entry);
      }
    }
  }

 private:
  void readSubDirectory(const TiffEntry& pointer) {
    try {
      // The entry's field still has the file's byte order. A directory that can't be read costs
      // only its own tags, as the caller goes on with the next entry.
      readIfdIntoDirectory(file_.readDirectory(ByteReader(pointer.field, file_.byteOrder()).u32()));
    } catch (const DataError&) {
      note(TagReadResult::cutOff);
    }
  }

  void readTag(const TiffEntry& entry) {
    if (tagTypeSize(entry.type) == 0) return note(TagReadResult::unknownType);
    // Values don't overlap, so together they are never longer than the file.
    if (entry.byteLength() > bytesLeft_) return note(TagReadResult::cutOff);
    try {
      TagEntry value = file_.readValue(entry);
      bytesLeft_ -= entry.byteLength();
      tags_.addTag(value.tag, value.type, std::move(value.bytes));
    } catch (const DataError&) {
      note(TagReadResult::cutOff);
    }
  }

  void note(TagReadResult damage) {
    if (result_ == TagReadResult::done) result_ = damage;
  }

  CblTagDirectory& tags_;
  const TiffMetadata& file_;
  std::uint64_t bytesLeft_;
  std::set<std::uint32_t> visited_;
  TagReadResult result_ = TagReadResult::done;
};

/// Up to `count` bytes.
std::vector<std::byte> readSome(CblFileStream& stream, std::int64_t position, std::size_t count) {
  std::vector<std::byte> bytes(count);
  stream.seek(position, SeekFrom::start);
  bytes.resize(stream.read(bytes.data(), count));
  return bytes;
}

/// Looks for the EXIF block in front of the pixels.
TagReadResult readJpegTags(CblTagDirectory& tags, CblFileStream& stream) {
  constexpr std::uint16_t startOfScan = 0xFFDA, application1 = 0xFFE1;
  // Marker and length take 2 bytes each, "Exif" 4 and the zeros behind it 2.
  constexpr std::size_t exifStart = 10;
  for (std::int64_t position = 2; position < stream.size();) {
    const std::vector<std::byte> start = readSome(stream, position, exifStart);
    ByteReader segment(start, ByteOrder::big);
    const std::uint16_t marker = segment.u16(), length = segment.u16();
    if (marker == startOfScan) break;
    // The length counts its own two bytes but not the marker: a segment at 2 with length 16 is
    // followed by one at 20.
    if (length < 2) return TagReadResult::cutOff;
    if (marker == application1 && equalsIgnoringCase(segment.characters(4), "Exif")) {
      // Positions in the block count from its TIFF header, so a segment at 2 gives a header
      // position of 12.
      return readTiffTagsFromStream(tags, stream, position + std::int64_t(exifStart));
    }
    position += 2 + length;
  }
  return TagReadResult::noTags;
}

}  // namespace

TagReadResult readTiffTagsFromStream(CblTagDirectory& tags, CblFileStream& stream,
                                     std::int64_t headerPosition, int page) try {
  tags.clear();
  const TiffMetadata file(stream, headerPosition);
  // Page 0 needs one directory and page 2 three, so the wanted one is the last of a chain that is
  // long enough.
  const std::vector<TiffDirectory> chain = file.readDirectoryChain(std::size_t(page) + 1);
  // A position below 8 lies within the TIFF header and can't be that of a directory.
  if (chain.empty()) return file.firstDirectory() < 8 ? TagReadResult::noTags : TagReadResult::cutOff;
  if (chain.size() <= std::size_t(page)) return TagReadResult::noSuchDirectory;
  TagCollector collector(tags, file, stream.size());
  collector.readIfdIntoDirectory(chain.back());
  return collector.result();
} catch (const DataError&) {
  return TagReadResult::noTags;
}

TagReadResult readExifFromStream(CblTagDirectory& tags, CblFileStream& stream, int page) try {
  constexpr std::uint16_t jpegStart = 0xD8FF, rawVersion = 26;
  tags.clear();
  const std::vector<std::byte> start = readSome(stream, 0, 4);
  ByteReader in(start);
  const std::uint16_t mark = in.u16();
  if (mark == jpegStart) return readJpegTags(tags, stream);
  // The mark is II or MM, two equal letters, so it could be read before the order was known. The
  // next number can't, so the order is set first.
  in.setOrder(ByteOrder(mark));
  const bool tiff = in.order() == ByteOrder::little || in.order() == ByteOrder::big;
  if (!tiff || in.u16() == rawVersion) return TagReadResult::unknownFile;
  return readTiffTagsFromStream(tags, stream, 0, page);
} catch (const DataError&) {
  return tags.empty() ? TagReadResult::unknownFile : TagReadResult::cutOff;
}

TagReadResult readExifFromImageFile(CblTagDirectory& tags, const std::string& path, int page) {
  CblFileStream stream(path);
  if (!stream.openForReading()) {
    tags.clear();
    return TagReadResult::unknownFile;
  }
  return readExifFromStream(tags, stream, page);
}
