/*
 * Holds the tags of an image in one flat map and writes them as a TIFF block or as the EXIF
 * segment of a JPEG file. Setting a tag ends in `addTag`, which keeps the bytes in little-endian
 * order, while the selection decides separately what gets written. For each directory
 * `writtenTags` picks the tags that are both selected and present, and `writeIfd` lays them out,
 * calling itself for the EXIF and GPS directories. On the way it notes the position of each entry,
 * so `getTagFileOffset` has answers only after `writeTiffBlock`. The maker note is an ordinary tag
 * whose bytes are unpacked and packed again as a whole for each change.
 */
#include "imagefiles/tags/tag_directory.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "imagefiles/bytes_of.h"
#include "imagefiles/tags/tag_numbers.h"

namespace {

// Tags with `neither` still have a directory, so they are written once somebody selects them with
// `selectTag`.
enum class WrittenTo { both, tiff, exif, neither };

struct TagRange {
  std::uint16_t first, last;
  TagDirectoryKind kind;
  WrittenTo writtenTo;
};

/// Every tag that has a directory, and whether TIFF files and EXIF segments take it over by themselves.
constexpr TagRange knownTags[] = {
    {0, Tag::lastGps, TagDirectoryKind::gps, WrittenTo::both},
    {254, 254, TagDirectoryKind::main, WrittenTo::tiff},
    {256, 257, TagDirectoryKind::main, WrittenTo::both},
    {258, 259, TagDirectoryKind::main, WrittenTo::tiff},
    {262, 262, TagDirectoryKind::main, WrittenTo::tiff},
    {266, 266, TagDirectoryKind::main, WrittenTo::tiff},
    {269, 272, TagDirectoryKind::main, WrittenTo::both},
    {273, 273, TagDirectoryKind::main, WrittenTo::tiff},
    {274, 274, TagDirectoryKind::main, WrittenTo::both},
    {277, 279, TagDirectoryKind::main, WrittenTo::tiff},
    {282, 283, TagDirectoryKind::main, WrittenTo::both},
    {284, 284, TagDirectoryKind::main, WrittenTo::tiff},
    {296, 296, TagDirectoryKind::main, WrittenTo::both},
    {301, 301, TagDirectoryKind::main, WrittenTo::neither},
    {305, 306, TagDirectoryKind::main, WrittenTo::both},
    {Tag::artist, Tag::artist, TagDirectoryKind::main, WrittenTo::both},
    {318, 318, TagDirectoryKind::main, WrittenTo::both},
    {319, 319, TagDirectoryKind::main, WrittenTo::tiff},
    {342, 342, TagDirectoryKind::main, WrittenTo::tiff},
    {512, 512, TagDirectoryKind::main, WrittenTo::neither},
    {513, 514, TagDirectoryKind::main, WrittenTo::exif},
    {529, 531, TagDirectoryKind::main, WrittenTo::neither},
    {532, 532, TagDirectoryKind::main, WrittenTo::tiff},
    {700, 700, TagDirectoryKind::main, WrittenTo::neither},
    {4096, 4098, TagDirectoryKind::exif, WrittenTo::both},
    {33421, 33423, TagDirectoryKind::exif, WrittenTo::both},
    {Tag::copyright, Tag::copyright, TagDirectoryKind::main, WrittenTo::both},
    {33434, 33434, TagDirectoryKind::exif, WrittenTo::both},
    {33437, 33437, TagDirectoryKind::exif, WrittenTo::both},
    {33723, 33723, TagDirectoryKind::main, WrittenTo::tiff},
    {34377, 34377, TagDirectoryKind::main, WrittenTo::tiff},
    {Tag::exifPointer, Tag::exifPointer, TagDirectoryKind::main, WrittenTo::both},
    {34675, 34675, TagDirectoryKind::main, WrittenTo::tiff},
    {34850, 34850, TagDirectoryKind::exif, WrittenTo::both},
    {34852, 34852, TagDirectoryKind::exif, WrittenTo::both},
    {Tag::gpsPointer, Tag::gpsPointer, TagDirectoryKind::main, WrittenTo::both},
    {34855, 34856, TagDirectoryKind::exif, WrittenTo::both},
    {34864, 34869, TagDirectoryKind::exif, WrittenTo::both},  // kinds of sensitivity
    {35243, 35243, TagDirectoryKind::main, WrittenTo::both},
    {36864, 36864, TagDirectoryKind::exif, WrittenTo::both},
    {36867, 36868, TagDirectoryKind::exif, WrittenTo::both},
    {36880, 36882, TagDirectoryKind::exif, WrittenTo::both},  // time zones
    {37121, 37122, TagDirectoryKind::exif, WrittenTo::both},
    {37377, 37386, TagDirectoryKind::exif, WrittenTo::both},
    {Tag::makerNote, Tag::makerNote, TagDirectoryKind::exif, WrittenTo::both},
    {37510, 37510, TagDirectoryKind::exif, WrittenTo::both},
    {37520, 37522, TagDirectoryKind::exif, WrittenTo::both},
    {40960, 40960, TagDirectoryKind::exif, WrittenTo::both},
    {40961, 40961, TagDirectoryKind::exif, WrittenTo::exif},
    {40962, 40965, TagDirectoryKind::exif, WrittenTo::both},
    {41483, 41484, TagDirectoryKind::exif, WrittenTo::both},
    {41486, 41488, TagDirectoryKind::exif, WrittenTo::both},
    {41492, 41493, TagDirectoryKind::exif, WrittenTo::both},
    {41495, 41495, TagDirectoryKind::exif, WrittenTo::both},
    {41728, 41730, TagDirectoryKind::exif, WrittenTo::both},
    {41985, 41996, TagDirectoryKind::exif, WrittenTo::both},
    {42016, 42016, TagDirectoryKind::exif, WrittenTo::both},
    {42032, 42037, TagDirectoryKind::exif, WrittenTo::both},  // owner, camera and lens
};

/// The directory in which a written file holds the tag.
TagDirectoryKind directoryOfTag(std::uint16_t tag) {
  // The search needs `knownTags` in ascending order without overlaps. It finds the first range
  // that ends at or behind the tag, and the check of `first` rejects gaps: 260 leads to the range
  // 262 to 262, which begins too late, so the answer is `none`.
  const auto range = std::ranges::lower_bound(knownTags, tag, {}, &TagRange::last);
  return range != std::end(knownTags) && range->first <= tag ? range->kind : TagDirectoryKind::none;
}

/// The field types of the tags that the program sets by number.
TagType typeOfSetTag(std::uint16_t tag) {
  switch (tag) {
    case Tag::imageDescription:
    case Tag::software:
    case Tag::dateTime:
      return TagType::ascii;
    case Tag::bitsPerSample:
    case Tag::compression:
    case Tag::photometric:
    case Tag::orientation:
    case Tag::samplesPerPixel:
    case Tag::rowsPerStrip:
    case Tag::planarConfiguration:
    case Tag::resolutionUnit:
    case Tag::pixelXDimension:
    case Tag::pixelYDimension:
      return TagType::u16;
    case Tag::newSubfileType:
    case Tag::imageWidth:
    case Tag::imageLength:
    case Tag::stripOffsets:
    case Tag::stripByteCounts:
      return TagType::u32;
    case Tag::xResolution:
    case Tag::yResolution:
      return TagType::ratio;
    default:
      // Any number not listed above becomes a signed 32-bit value.
      return TagType::i32;
  }
}

template <class Value>
Value elementAt(const std::vector<std::byte>& bytes, std::size_t element) {
  // An element that isn't wholly there gives 0: seven bytes hold three values of two bytes, so
  // element 3 is already missing. Dividing the size instead of multiplying the index keeps a huge
  // index from overflowing. The copy is needed because the bytes need not be aligned for `Value`.
  Value value = 0;
  if (element < bytes.size() / sizeof value)
    std::memcpy(&value, bytes.data() + element * sizeof value, sizeof value);
  return value;
}

template <class Number>
double quotientAt(const std::vector<std::byte>& bytes, std::size_t element) {
  // Ratio n consists of the numbers 2n and 2n + 1. A missing denominator reads as 0 too, so the
  // one check covers both a division by zero and an element past the end.
  const auto denominator = elementAt<Number>(bytes, 2 * element + 1);
  return denominator == 0 ? 0 : double(elementAt<Number>(bytes, 2 * element)) / denominator;
}

// In the note a record takes eight bytes: the number, the mark for ten-thousandths, one byte that
// is skipped on reading, and the value.
struct MakerNoteRecord {
  std::uint16_t id;
  std::uint8_t inTenThousandths;
  std::uint32_t value;
};

constexpr std::string_view makerNoteSignature = "TVI1", makerNoteEnd = "    ";

/// The records of the program's own maker note; none when it is another's.
std::vector<MakerNoteRecord> readMakerNote(const TagEntry* note) {
  std::vector<MakerNoteRecord> records;
  if (!note) return records;
  ByteReader in(note->bytes, ByteOrder::big);
  // Signature and count take six bytes, and the length is checked before anything is read.
  if (in.remaining() < 6 || in.characters(4) != makerNoteSignature) return records;
  // The stored count is not enough to go by: a note that was cut gives the records that are still
  // complete. The four bytes of `makerNoteEnd` are too short to pass for another record.
  for (int left = in.u16(); left > 0 && in.remaining() >= 8; --left) {
    // Braces evaluate their values from left to right, so the number is read before the mark. The
    // arguments of a plain function call would have no such order.
    MakerNoteRecord record{in.u16(), in.u8(), 0};
    in.skip(1);
    record.value = in.u32();
    records.push_back(record);
  }
  return records;
}

std::vector<std::byte> makerNoteBytes(const std::vector<MakerNoteRecord>& records) {
  // The note is big-endian whatever the order of the file. As its type is `undefined`,
  // `convertTagValues` leaves it alone.
  ByteWriter out(ByteOrder::big);
  out.characters(makerNoteSignature);
  out.u16(std::uint16_t(records.size()));
  for (const MakerNoteRecord& record : records) {
    out.u16(record.id);
    out.u8(record.inTenThousandths);
    out.u8(1);
    out.u32(record.value);
  }
  out.characters(makerNoteEnd);
  return out.take();
}

}  // namespace

std::size_t tagTypeSize(TagType type) {
  constexpr std::uint8_t sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  // The number of the type is the index, so the table must follow the order of `TagType`. Size 0
  // makes `count` give 0, and with that `addTag` refuses unknown types.
  return std::size_t(type) < std::size(sizes) ? sizes[std::size_t(type)] : 0;
}

void convertTagValues(std::span<std::byte> values, TagType type, ByteOrder order) {
  // Values are kept in memory in little-endian order, which this function takes for granted.
  if (order == ByteOrder::little) return;
  const bool twoNumbers = type == TagType::ratio || type == TagType::signedRatio;
  // A ratio is two numbers of four bytes, each turned by itself. Turning all eight bytes at once
  // would also swap numerator and denominator.
  const std::size_t size = twoNumbers ? 4 : tagTypeSize(type);
  // Texts and single bytes have no order to turn. The check also stops unknown types, whose size
  // of 0 would keep the loop below from ever advancing.
  if (size < 2) return;
  for (; values.size() >= size; values = values.subspan(size)) std::ranges::reverse(values.first(size));
}

std::size_t TagEntry::count() const {
  const std::size_t size = tagTypeSize(type);
  // The division drops an incomplete value at the end.
  return size == 0 ? 0 : bytes.size() / size;
}

double TagEntry::valueAt(std::size_t element) const {
  switch (type) {
    case TagType::u8:
      return elementAt<std::uint8_t>(bytes, element);
    case TagType::i8:
      return elementAt<std::int8_t>(bytes, element);
    case TagType::u16:
      return elementAt<std::uint16_t>(bytes, element);
    case TagType::i16:
      return elementAt<std::int16_t>(bytes, element);
    case TagType::u32:
      return elementAt<std::uint32_t>(bytes, element);
    case TagType::i32:
      return elementAt<std::int32_t>(bytes, element);
    case TagType::ratio:
      return quotientAt<std::uint32_t>(bytes, element);
    case TagType::signedRatio:
      return quotientAt<std::int32_t>(bytes, element);
    case TagType::f32:
      return elementAt<float>(bytes, element);
    case TagType::f64:
      return elementAt<double>(bytes, element);
    default:
      return 0;
  }
}

std::int64_t TagEntry::wholeAt(std::size_t element) const {
  constexpr double largest = 1e15;
  const double value = valueAt(element);
  // Converting NaN or a number beyond the range of the integer type would be undefined, hence the
  // check and the limits. Fractions are cut towards zero: 2.5 gives 2.
  return std::isnan(value) ? 0 : std::int64_t(std::clamp(value, -largest, largest));
}

std::string_view TagEntry::text() const {
  // The view points into `bytes`, so it must not outlive the entry or a change to it. Without a
  // zero `find` gives `npos`, and the whole content is the text.
  const std::string_view all(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  return all.substr(0, all.find('\0'));
}

bool CblTagDirectory::addTag(std::uint16_t tag, TagType type, std::vector<std::byte> bytes) {
  TagEntry entry{tag, type, std::move(bytes)};
  // This catches empty values, values shorter than their type and unknown types. A tag set earlier
  // goes too, so no old value stays behind after a failed replacement.
  if (entry.count() == 0) {
    removeTag(tag);
    return false;
  }
  entries_.insert_or_assign(tag, std::move(entry));
  return true;
}

void CblTagDirectory::setTagText(std::uint16_t tag, std::string_view text) {
  if (text.empty()) return;
  ByteWriter bytes;
  bytes.characters(text);
  // The closing zero belongs to the value and is counted: "1234" takes five bytes and therefore no
  // longer fits into its entry.
  bytes.u8(0);
  addTag(tag, TagType::ascii, bytes.take());
}

void CblTagDirectory::setTagRatio(std::uint16_t tag, Ratio ratio) {
  const TagType type = typeOfSetTag(tag);
  if (type == TagType::ratio) {
    // Both numbers are stored as given, without reducing them: 3000/10 stays 3000/10 and reads as
    // 300.
    addTag(tag, type, bytesOf(ratio.numerator, ratio.denominator));
  } else {
    // For tags that aren't ratios the whole quotient is stored, or 0 if the denominator is 0.
    // Dividing in 64 bits avoids the overflow of the smallest 32-bit number divided by -1.
    putTagBytes(tag,
                ratio.denominator == 0 ? 0 : std::int32_t(std::int64_t(ratio.numerator) / ratio.denominator));
  }
}

void CblTagDirectory::putTagBytes(std::uint16_t tag, std::int32_t value) {
  constexpr std::int32_t denominator = 10000;
  switch (const TagType type = typeOfSetTag(tag)) {
    case TagType::ratio:
      // A whole number becomes a ratio over 10000: 300 is stored as 3000000/10000. The product is
      // formed unsigned, where overflow is defined and wraps, so values must stay between 0 and
      // 429496 to be read back unchanged.
      addTag(tag, type, bytesOf(std::int32_t(std::uint32_t(value) * denominator), denominator));
      break;
    case TagType::u16:
      addTag(tag, type, bytesOf(std::uint16_t(value)));
      break;
    // A number has no meaning for a text tag, so the tag stays as it was.
    case TagType::ascii:
      break;
    default:
      addTag(tag, type, bytesOf(value));
  }
}

const TagEntry* CblTagDirectory::findTag(std::uint16_t tag) const {
  const auto found = entries_.find(tag);
  return found == entries_.end() ? nullptr : &found->second;
}

std::optional<int> CblTagDirectory::getTagValueAsInt(std::uint16_t tag) const {
  const TagEntry* entry = findTag(tag);
  // Only a missing tag gives no value; a text tag gives 0. A u32 above the range of `int` wraps,
  // so 0xFFFFFFFF becomes -1.
  return entry ? std::optional(int(entry->wholeAt())) : std::nullopt;
}

void CblTagDirectory::selectTiffTags() {
  for (const TagRange& range : knownTags) {
    if (range.writtenTo != WrittenTo::both && range.writtenTo != WrittenTo::tiff) continue;
    for (int tag = range.first; tag <= range.last; ++tag) selectTag(std::uint16_t(tag));
  }
}

void CblTagDirectory::selectExifTags() {
  for (const TagRange& range : knownTags) {
    const bool taken = range.writtenTo == WrittenTo::both || range.writtenTo == WrittenTo::exif;
    for (int tag = range.first; tag <= range.last; ++tag) {
      if (taken) selectTag(std::uint16_t(tag));
      // Takes out what an earlier `selectTiffTags` put in, such as the strip positions, which
      // describe the pixels of the TIFF file. Tags marked `neither` keep their state.
      if (range.writtenTo == WrittenTo::tiff) deselectTag(std::uint16_t(tag));
    }
  }
}

std::optional<std::int64_t> CblTagDirectory::getTagFileOffset(std::uint16_t tag) const {
  const auto found = fileOffsets_.find(tag);
  return found == fileOffsets_.end() ? std::nullopt : std::optional(found->second);
}

/// The tags that the directory gets, in order; pointers stand for the directories that aren't empty.
std::vector<std::uint16_t> CblTagDirectory::writtenTags(TagDirectoryKind kind) const {
  std::vector<std::uint16_t> tags;
  // The set runs in ascending order, which TIFF demands of the entries in a directory.
  for (const std::uint16_t tag : selection_) {
    if (directoryOfTag(tag) != kind) continue;
    // A pointer counts by what it leads to, whatever value is stored under its own number. The
    // recursion ends after one step because both pointers belong to the main directory. If a
    // pointer isn't selected, its whole directory stays out.
    const bool written = tag == Tag::exifPointer  ? !writtenTags(TagDirectoryKind::exif).empty()
                         : tag == Tag::gpsPointer ? !writtenTags(TagDirectoryKind::gps).empty()
                                                  : hasTag(tag);
    if (written) tags.push_back(tag);
  }
  return tags;
}

/// The directory, and behind it, at even positions, the values that don't fit into its entries.
std::vector<std::byte> CblTagDirectory::writeIfd(ByteOrder order, TagDirectoryKind kind,
                                                 std::int64_t fileOffset) {
  const std::vector<std::uint16_t> tags = writtenTags(kind);
  if (tags.empty()) return {};
  // A directory is a count of two bytes, twelve bytes for each entry and a link of four bytes.
  // With three entries at 1008 the values begin at 1008 + 2 + 36 + 4 = 1050.
  const std::int64_t valuesOffset = fileOffset + 2 + 12 * std::int64_t(tags.size()) + 4;
  ByteWriter directory(order), values(order);
  // The filler byte comes after a value, so the first value lies at an even position only if
  // `fileOffset` is even. Five bytes at 1050 end at 1055, and the filler moves the next value to
  // 1056.
  const auto putBehind = [&](const std::vector<std::byte>& bytes) {
    directory.u32(std::uint32_t(valuesOffset + std::int64_t(values.size())));
    values.bytes(bytes);
    if ((valuesOffset + std::int64_t(values.size())) % 2 != 0) values.u8(0);
  };

  directory.u16(std::uint16_t(tags.size()));
  for (const std::uint16_t tag : tags) {
    // One map serves all directories, since `directoryOfTag` assigns each tag to exactly one.
    fileOffsets_[tag] = fileOffset + std::int64_t(directory.size());
    directory.u16(tag);
    if (tag == Tag::exifPointer || tag == Tag::gpsPointer) {
      directory.u16(std::uint16_t(TagType::u32));
      directory.u32(1);
      const auto pointedTo = tag == Tag::exifPointer ? TagDirectoryKind::exif : TagDirectoryKind::gps;
      // The nested directory must know its final position before it is built. This is the position
      // `putBehind` then enters, because nothing is added to `values` in between.
      putBehind(writeIfd(order, pointedTo, valuesOffset + std::int64_t(values.size())));
      continue;
    }
    // Works on a copy, since turning and filling up the bytes must not change the stored tag.
    TagEntry entry = entries_.at(tag);
    directory.u16(std::uint16_t(entry.type));
    directory.u32(std::uint32_t(entry.count()));
    // IPTC data are a stream of bytes even where the type of the tag claims larger numbers, so
    // turning them would scramble it.
    if (tag != Tag::iptc) convertTagValues(entry.bytes, entry.type, order);
    if (entry.bytes.size() > 4) {
      putBehind(entry.bytes);
    } else {
      // Up to four bytes stand in the entry itself, at its left end with zeros behind. They are
      // turned before this, so a big-endian orientation of 6 becomes 00 06 00 00.
      entry.bytes.resize(4);
      directory.bytes(entry.bytes);
    }
  }
  if (kind == TagDirectoryKind::main)
    fileOffsets_[nextDirectoryLink] = fileOffset + std::int64_t(directory.size());
  directory.u32(0);
  directory.bytes(values.written());
  return directory.take();
}

std::vector<std::byte> CblTagDirectory::writeTiffBlock(ByteOrder order, std::int64_t baseOffset) {
  constexpr std::uint32_t headerSize = 8;
  // `writeIfd` only adds positions, so those of an earlier block have to go first.
  fileOffsets_.clear();
  const std::vector<std::byte> directories = writeIfd(order, TagDirectoryKind::main, baseOffset + headerSize);
  if (directories.empty()) return {};
  ByteWriter block(order);
  block.u16(std::uint16_t(order));
  block.u16(42);
  block.u32(headerSize);
  block.bytes(directories);
  if (const auto entry = getTagFileOffset(Tag::stripOffsets);
      entry && findTag(Tag::stripOffsets)->count() == 1) {
    // With a single strip the position stands in the entry itself, eight bytes in, behind tag,
    // type and count. The subtraction turns the file position into an index of the block. This
    // must come last, when the size of the block is final.
    block.replace(std::size_t(*entry - baseOffset) + 8,
                  std::uint32_t(baseOffset + std::int64_t(block.size())));
  }
  return block.take();
}

std::vector<std::byte> CblTagDirectory::buildExifSegment() const {
  constexpr std::string_view identifier("Exif\0\0", 6);
  constexpr std::size_t longestBlock = 0xFFFF - 2 - identifier.size();
  // Selecting, dropping and writing happen on a copy, so the selection and the noted positions of
  // this object stay as they are.
  CblTagDirectory exif = *this;
  exif.selectExifTags();
  std::vector<std::byte> block = exif.writeTiffBlock(ByteOrder::little);
  // Each round drops the selected tag with the most bytes and writes everything anew. The loop
  // ends because the selection shrinks, and an empty selection gives an empty block, so
  // `max_element` always finds something.
  while (block.size() > longestBlock) {
    const auto size = [&](std::uint16_t tag) {
      return exif.hasTag(tag) ? exif.findTag(tag)->bytes.size() : 0;
    };
    exif.deselectTag(*std::ranges::max_element(exif.selection_, {}, size));
    block = exif.writeTiffBlock(ByteOrder::little);
  }
  if (block.empty()) return {};
  ByteWriter segment(ByteOrder::big);
  segment.u16(0xFFE1);
  // The length counts itself and the identifier but not the marker: a block of 100 bytes gives
  // 108. `longestBlock` keeps the sum within 16 bits. These numbers are big-endian as JPEG
  // demands, although the block inside is little-endian.
  segment.u16(std::uint16_t(2 + identifier.size() + block.size()));
  segment.characters(identifier);
  segment.bytes(block);
  return segment.take();
}

void CblTagDirectory::resetMakerNote() {
  addTag(Tag::makerNote, TagType::undefined, makerNoteBytes({}));
}

void CblTagDirectory::setMakerNoteRecord(std::uint16_t id, bool inTenThousandths, std::uint32_t value) {
  std::vector<MakerNoteRecord> records = readMakerNote(findTag(Tag::makerNote));
  // Removing the old record first keeps each number unique. If the note is another program's,
  // there are no records to keep, and the new note replaces it entirely.
  std::erase_if(records, [&](const MakerNoteRecord& record) { return record.id == id; });
  records.push_back({id, inTenThousandths, value});
  addTag(Tag::makerNote, TagType::undefined, makerNoteBytes(records));
}

double CblTagDirectory::getMakerNoteValue(std::uint16_t id) const {
  for (const MakerNoteRecord& record : readMakerNote(findTag(Tag::makerNote))) {
    // With the mark, 22000 means 2.2.
    if (record.id == id) return record.inTenThousandths == 1 ? record.value / 10000.0 : record.value;
  }
  return 0;
}
