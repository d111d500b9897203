#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string_view>
#include <vector>

#include "platform/byte_reader.h"

/// Field types of TIFF.
enum class TagType : std::uint16_t {
  u8 = 1,
  ascii = 2,
  u16 = 3,
  u32 = 4,
  ratio = 5,
  i8 = 6,
  undefined = 7,
  i16 = 8,
  i32 = 9,
  signedRatio = 10,
  f32 = 11,
  f64 = 12,
};

/// Bytes of one value; 0 for a type that TIFF doesn't know.
std::size_t tagTypeSize(TagType type);

/// Turns values between the program's byte order and `order`; the same call does both directions.
void convertTagValues(std::span<std::byte> values, TagType type, ByteOrder order);

/// A tag with its values, which lie in `bytes` as they do in the program's memory.
struct TagEntry {
  std::uint16_t tag = 0;
  TagType type = TagType::undefined;
  std::vector<std::byte> bytes;

  std::size_t count() const;
  /// The value as the type says; ratios are divided. 0 for texts and for elements that aren't there.
  double valueAt(std::size_t element = 0) const;
  /// The same as a whole number.
  std::int64_t wholeAt(std::size_t element = 0) const;
  /// The bytes up to the first zero.
  std::string_view text() const;
};

struct Ratio {
  std::int32_t numerator = 0;
  std::int32_t denominator = 1;
};

/// Tags of no directory are never written.
enum class TagDirectoryKind { none, main, exif, gps };

/// The tags of an image as one flat list, whatever directory they came from, written again as a TIFF block or
/// as the EXIF segment of a JPEG file.
class CblTagDirectory {
 public:
  /// Under this number `getTagFileOffset` knows the main directory's link to the next one.
  static constexpr std::uint16_t nextDirectoryLink = 0xFFFE;

  void clear() { *this = {}; }
  bool empty() const { return entries_.empty(); }

  /// Replaces the tag. Without a whole value the tag is only removed and the answer is false.
  bool addTag(std::uint16_t tag, TagType type, std::vector<std::byte> bytes);
  bool removeTag(std::uint16_t tag) { return entries_.erase(tag) != 0; }

  /// These take the field type that belongs to the tag. An empty text leaves the directory as it is.
  void setTagText(std::uint16_t tag, std::string_view text);
  void setTagRatio(std::uint16_t tag, Ratio ratio);
  void putTagBytes(std::uint16_t tag, std::int32_t value);

  bool hasTag(std::uint16_t tag) const { return findTag(tag) != nullptr; }
  const TagEntry* findTag(std::uint16_t tag) const;
  std::optional<int> getTagValueAsInt(std::uint16_t tag) const;

  /// Only selected tags are written. A set adds to what was selected before.
  void selectTiffTags();
  void selectExifTags();
  bool selectTag(std::uint16_t tag) { return selection_.insert(tag).second; }
  bool deselectTag(std::uint16_t tag) { return selection_.erase(tag) != 0; }

  /// Header and directories for a block that will lie at `baseOffset` of its file. A single strip gets the
  /// position behind the block. The result is empty when no selected tag belongs to the main directory or one
  /// below it.
  std::vector<std::byte> writeTiffBlock(ByteOrder order, std::int64_t baseOffset = 0);

  /// Where the last written block has the 12-byte entry of the tag, counted from the start of the file.
  std::optional<std::int64_t> getTagFileOffset(std::uint16_t tag) const;

  /// A whole APP1 segment, from its marker on. The largest values stay out when it would get too long.
  std::vector<std::byte> buildExifSegment() const;

  /// The program's own maker note: numbered values that it finds again when it opens the file.
  void resetMakerNote();
  void setMakerNoteRecord(std::uint16_t id, bool inTenThousandths, std::uint32_t value);
  /// It gives 0 when there is no such record.
  double getMakerNoteValue(std::uint16_t id) const;

 private:
  std::vector<std::byte> writeIfd(ByteOrder order, TagDirectoryKind kind, std::int64_t fileOffset);
  std::vector<std::uint16_t> writtenTags(TagDirectoryKind kind) const;

  std::map<std::uint16_t, TagEntry> entries_;
  std::set<std::uint16_t> selection_;
  std::map<std::uint16_t, std::int64_t> fileOffsets_;
};
