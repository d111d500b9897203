#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "imagefiles/tags/exif_fields.h"
#include "imagefiles/tags/tag_directory.h"
#include "platform/files/stream.h"

/// A directory entry as it stands in the file.
struct TiffEntry {
  std::uint16_t tag = 0;
  TagType type = TagType::undefined;
  std::uint32_t count = 0;
  std::array<std::byte, 4> field = {};  ///< the value, or its position when it is longer
  std::uint32_t position = 0;           ///< of the entry; like all positions counted from the TIFF header

  std::uint64_t byteLength() const { return std::uint64_t(count) * tagTypeSize(type); }
};

struct TiffDirectory {
  std::vector<TiffEntry> entries;
  std::uint32_t position = 0;
  std::uint32_t next = 0;  ///< position of the next directory; 0 = last one

  const TiffEntry* find(std::uint16_t tag) const;
};

/// Reads the tags of one TIFF structure: of a TIFF file, or of the EXIF block inside another file. Every
/// value is checked against the bytes that are there. The stream must outlive the object.
class TiffMetadata {
 public:
  /// Throws `DataError` when no byte-order mark stands at the position in the stream. Nothing is read behind
  /// the given length.
  explicit TiffMetadata(CblFileStream& stream, std::int64_t headerPosition = 0,
                        std::int64_t length = std::numeric_limits<std::int64_t>::max());

  ByteOrder byteOrder() const { return order_; }
  std::uint32_t firstDirectory() const { return firstDirectory_; }

  /// Throws `DataError` when the directory doesn't lie within the stream.
  TiffDirectory readDirectory(std::uint32_t position) const;
  /// The first directories, at most `limit`. Ends where the chain is broken or repeats itself.
  std::vector<TiffDirectory> readDirectoryChain(std::size_t limit) const;
  /// All directories of the chain start before it, and their pixels end there. Another program may have added
  /// pages, with their directories before or behind their pixels.
  std::int64_t endOfPages() const;

  /// The directory that the questions below are about; the first one unless a reader chose another.
  const TiffDirectory& directory() const { return directory_; }
  void setDirectory(TiffDirectory directory) { directory_ = std::move(directory); }

  /// The values in the program's byte order. Throws `DataError` when they don't lie within the stream.
  TagEntry readValue(const TiffEntry& entry) const;
  /// The same for a tag of the directory; nothing when it is missing or damaged.
  std::optional<TagEntry> readTag(std::uint16_t tag) const;

  /// The first value of a tag, or `fallback` when the tag is missing or damaged.
  std::int64_t readNumber(std::uint16_t tag, std::int64_t fallback) const;
  /// XResolution or YResolution in pixels per inch, whatever their unit; 0 when the file doesn't say.
  int readResolution(std::uint16_t tag) const;

  /// A tag of the EXIF or GPS directory, or, with `tag` 0, the tag `directoryTag` itself.
  std::optional<TagEntry> readTagValue(std::uint16_t directoryTag, std::uint16_t tag) const;
  /// The directory that a pointer tag leads to.
  std::optional<TiffDirectory> readSubDirectory(std::uint16_t pointerTag) const;
  /// Fills the fields that have no value yet.
  void readExifFields(std::span<ExifField> fields) const;

  /// Position in the stream of the JPEG thumbnail that the second directory of an EXIF block describes.
  std::optional<std::int64_t> jpegThumbnailPosition() const;

 private:
  std::optional<TagEntry> readTagOf(const TiffDirectory& directory, std::uint16_t tag) const;
  void readPrintImageMatching(std::span<ExifField> fields) const;
  std::vector<std::byte> readBytes(std::uint32_t position, std::uint64_t count) const;

  CblFileStream& stream_;
  std::int64_t headerPosition_, length_;
  ByteOrder order_ = ByteOrder::little;
  std::uint32_t firstDirectory_ = 0;
  TiffDirectory directory_;
};
