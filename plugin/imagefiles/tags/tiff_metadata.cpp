/*
 * Reads tags from a TIFF structure whose positions count from its header, not from the start of
 * the stream. The constructor settles the byte order and loads the first directory; the questions
 * about single tags then go through that current directory, or through a subdirectory read on
 * demand. Reads by position pass through one function that checks them against the given length.
 * Damage is raised as an exception in the low-level readers and turned into an empty result where
 * a single tag or directory is optional, so one bad entry doesn't spoil the others.
 */
#include "imagefiles/tags/tiff_metadata.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>
#include <string_view>

#include "imagefiles/read_bytes.h"
#include "imagefiles/tags/print_image_matching.h"
#include "imagefiles/tags/tag_numbers.h"

namespace {

// Two bytes of tag, two of type, four of count and four of value or position.
constexpr std::size_t entrySize = 12;

/// Calls an operation on foreign bytes; nothing when they aren't what they should be.
template <class Read>
auto unlessDamaged(const Read& read) -> std::optional<decltype(read())> {
  try {
    // Other exceptions pass through; damage in the data is the one case that becomes an empty
    // result.
    return read();
  } catch (const DataError&) {
    return std::nullopt;
  }
}

}  // namespace

// The first entry wins when a tag occurs twice. The pointer leads into `entries` and is valid as
// long as that vector is neither changed nor destroyed.
const TiffEntry* TiffDirectory::find(std::uint16_t tag) const {
  const auto found = std::ranges::find(entries, tag, &TiffEntry::tag);
  return found == entries.end() ? nullptr : &*found;
}

TiffMetadata::TiffMetadata(CblFileStream& stream, std::int64_t headerPosition, std::int64_t length)
    : stream_(stream), headerPosition_(headerPosition), length_(length) {
  // Byte-order mark, version and position of the first directory. A bad header throws, whereas a
  // damaged first directory merely leaves `directory_` empty, so that later questions find no
  // tags.
  const std::vector<std::byte> header = readBytes(0, 8);
  ByteReader in(header);
  // Both bytes of a valid mark are equal, so it reads the same before the order is known.
  order_ = ByteOrder(in.u16());
  if (order_ != ByteOrder::little && order_ != ByteOrder::big) throw DataError("no TIFF structure");
  in.setOrder(order_);
  // Its fields are longer. Other versions are those of camera RAW files.
  constexpr int bigTiff = 43;
  if (in.u16() == bigTiff) throw DataError("BigTIFF");
  firstDirectory_ = in.u32();
  if (auto first = unlessDamaged([&] { return readDirectory(firstDirectory_); }))
    directory_ = std::move(*first);
}

std::vector<std::byte> TiffMetadata::readBytes(std::uint32_t position, std::uint64_t count) const {
  // The sum is formed in 64 bits, so a position near the 32-bit limit can't wrap around and pass
  // the check.
  if (position + count > std::uint64_t(length_)) throw DataError("data lie outside the TIFF structure");
  return readBytesAt(stream_, headerPosition_ + position, count);
}

TiffDirectory TiffMetadata::readDirectory(std::uint32_t position) const {
  TiffDirectory directory;
  directory.position = position;
  const std::vector<std::byte> countBytes = readBytes(position, 2);
  const std::size_t count = ByteReader(countBytes, order_).u16();
  // The entries and the position of the next directory are fetched together: three entries take 3
  // * 12 + 4 = 40 bytes.
  const std::vector<std::byte> bytes = readBytes(position + 2, count * entrySize + 4);
  ByteReader in(bytes, order_);
  directory.entries.resize(count);
  for (TiffEntry& entry : directory.entries) {
    // Must be taken before the fields are read, which moves the reader on. In a directory at 8 the
    // second entry stands at 8 + 2 + 12 = 22.
    entry.position = position + 2 + std::uint32_t(in.position());
    entry.tag = in.u16();
    entry.type = TagType(in.u16());
    entry.count = in.u32();
    // Kept in file order, because whether these bytes are a value or a position depends on type
    // and count; `readValue` decides.
    std::ranges::copy(in.bytes(4), entry.field.begin());
  }
  directory.next = in.u32();
  return directory;
}

std::vector<TiffDirectory> TiffMetadata::readDirectoryChain(std::size_t limit) const {
  std::vector<TiffDirectory> chain;
  std::set<std::uint32_t> visited;
  // Directories don't overlap, so together they are never longer than the file.
  std::int64_t bytesLeft = stream_.size();
  std::uint32_t position = firstDirectory_;
  while (position != 0 && chain.size() < limit && visited.insert(position).second) {
    auto directory = unlessDamaged([&] { return readDirectory(position); });
    if (!directory) break;
    // The set of visited positions stops loops, but not directories that overlap at different
    // positions, each claiming up to 65535 entries.
    bytesLeft -= std::int64_t(directory->entries.size() * entrySize);
    if (bytesLeft < 0) break;
    position = directory->next;
    chain.push_back(std::move(*directory));
  }
  return chain;
}

std::int64_t TiffMetadata::endOfPages() const {
  std::int64_t end = 0;
  // The last strip or tile stands for the whole page: offset 1000 and length 500 give 1500.
  // Missing, damaged or empty lists leave the end as it is.
  const auto addPieces = [&](const TiffDirectory& directory, std::uint16_t offsetsTag,
                             std::uint16_t lengthsTag) {
    const auto offsets = readTagOf(directory, offsetsTag), lengths = readTagOf(directory, lengthsTag);
    if (offsets && lengths && offsets->count() > 0 && lengths->count() > 0)
      end = std::max(end, offsets->wholeAt(offsets->count() - 1) + lengths->wholeAt(lengths->count() - 1));
  };
  for (const TiffDirectory& directory : readDirectoryChain(std::numeric_limits<std::size_t>::max())) {
    end = std::max(end, std::int64_t(directory.position) + 1);
    addPieces(directory, Tag::stripOffsets, Tag::stripByteCounts);
    addPieces(directory, Tag::tileOffsets, Tag::tileByteCounts);
  }
  return end;
}

TagEntry TiffMetadata::readValue(const TiffEntry& entry) const {
  const std::uint64_t length = entry.byteLength();
  // An unknown type has size 0 and thus length 0; without this check it would pass as an empty
  // value.
  if (tagTypeSize(entry.type) == 0) throw DataError("unknown field type");
  TagEntry value{entry.tag, entry.type, {}};
  // Two 16-bit numbers fit into the field itself; three need six bytes, and the field then holds
  // their position.
  if (length <= entry.field.size()) {
    value.bytes.assign(entry.field.begin(), entry.field.begin() + std::ptrdiff_t(length));
  } else {
    value.bytes = readBytes(ByteReader(entry.field, order_).u32(), length);
  }
  // IPTC data are bytes, though most programs give them the type of numbers.
  if (entry.tag != Tag::iptc) convertTagValues(value.bytes, value.type, order_);
  return value;
}

std::optional<TagEntry> TiffMetadata::readTag(std::uint16_t tag) const {
  return readTagOf(directory_, tag);
}

std::optional<TagEntry> TiffMetadata::readTagOf(const TiffDirectory& directory, std::uint16_t tag) const {
  const TiffEntry* entry = directory.find(tag);
  return entry ? unlessDamaged([&] { return readValue(*entry); }) : std::nullopt;
}

std::int64_t TiffMetadata::readNumber(std::uint16_t tag, std::int64_t fallback) const {
  const auto value = readTag(tag);
  return value && value->count() > 0 ? value->wholeAt() : fallback;
}

int TiffMetadata::readResolution(std::uint16_t tag) const {
  constexpr int noUnit = 1, centimeter = 3;
  constexpr double highest = 32767;
  const auto value = readTag(tag);
  // A missing unit becomes 0 and is treated like inches; an explicit "no unit" gives no
  // resolution. 118.11 per centimetre becomes 118.11 * 2.54, rounded to 300.
  const std::int64_t unit = readNumber(Tag::resolutionUnit, 0);
  if (!value || unit == noUnit) return 0;
  const double resolution = value->valueAt() * (unit == centimeter ? 2.54 : 1);
  // The range is tested before rounding, so the result fits an `int` and is at least 1. NaN fails
  // the comparisons and gives 0.
  return resolution >= 0.5 && resolution <= highest ? int(std::lround(resolution)) : 0;
}

std::optional<TiffDirectory> TiffMetadata::readSubDirectory(std::uint16_t pointerTag) const {
  const TiffEntry* pointer = directory_.find(pointerTag);
  if (!pointer) return std::nullopt;
  // The field is taken as a position whatever type and count the entry states.
  return unlessDamaged([&] { return readDirectory(ByteReader(pointer->field, order_).u32()); });
}

std::optional<TagEntry> TiffMetadata::readTagValue(std::uint16_t directoryTag, std::uint16_t tag) const {
  if (directoryTag == Tag::exifPointer || directoryTag == Tag::gpsPointer) {
    const auto directory = readSubDirectory(directoryTag);
    return directory ? readTagOf(*directory, tag) : std::nullopt;
  }
  if (directoryTag == Tag::interoperabilityPointer) {
    // The pointer to this directory stands in the EXIF directory, but `readSubDirectory` searches
    // the current one. A copy gets the EXIF directory as its current one, and this object stays
    // unchanged. Without EXIF data the copy searches an empty directory and finds nothing.
    TiffMetadata below = *this;
    below.setDirectory(readSubDirectory(Tag::exifPointer).value_or(TiffDirectory()));
    const auto directory = below.readSubDirectory(directoryTag);
    return directory ? readTagOf(*directory, tag) : std::nullopt;
  }
  return tag == 0 ? readTag(directoryTag) : std::nullopt;
}

void TiffMetadata::readExifFields(std::span<ExifField> fields) const {
  constexpr std::size_t longestField = 1 << 20;
  // Both are read once for all fields, whereas `readTagValue` reads the directory again at each
  // call.
  const auto exif = readSubDirectory(Tag::exifPointer), gps = readSubDirectory(Tag::gpsPointer);
  const auto find = [&](const ExifField& field) -> std::optional<TagEntry> {
    if (field.directory == Tag::gpsPointer) return gps ? readTagOf(*gps, field.tag) : std::nullopt;
    if (field.directory != Tag::exifPointer) return field.tag == 0 ? readTag(field.directory) : std::nullopt;
    // Some cameras keep fields of the EXIF directory in the main one.
    const auto value = exif ? readTagOf(*exif, field.tag) : std::nullopt;
    return value ? value : readTag(field.tag);
  };
  for (ExifField& field : fields) {
    // Print image matching fields are left to the call after the loop, since their values lie
    // inside a block and not in tags of their own.
    if (!field.value.empty() || field.directory == Tag::printImageMatching) continue;
    // A value longer than 1 MiB is dropped and the field stays empty.
    if (auto found = find(field); found && found->bytes.size() <= longestField) {
      field.type = found->type;
      field.value = std::move(found->bytes);
    }
  }
  readPrintImageMatching(fields);
}

/// The block stands in a tag of its own or somewhere in the maker note.
void TiffMetadata::readPrintImageMatching(std::span<ExifField> fields) const {
  constexpr std::string_view mark = "PrintIM";
  auto block = readTag(Tag::printImageMatching);
  if (!block) block = readTagValue(Tag::exifPointer, Tag::makerNote);
  if (!block) return;
  const std::string_view text(reinterpret_cast<const char*>(block->bytes.data()), block->bytes.size());
  const std::size_t start = text.find(mark);
  if (start == text.npos) return;
  // Lets the block's parser fetch values that lie elsewhere, with the same bounds check as for
  // tags.
  const auto readFromFile = [&](std::uint32_t position, std::size_t count) {
    return readBytes(position, count);
  };
  readPrintImFields(fields, std::span(block->bytes).subspan(start), order_, readFromFile);
}

std::optional<std::int64_t> TiffMetadata::jpegThumbnailPosition() const {
  constexpr int oldStyleJpeg = 6;
  // Two directories are enough: the main one and the one that describes the thumbnail.
  const std::vector<TiffDirectory> chain = readDirectoryChain(2);
  if (chain.size() < 2) return std::nullopt;
  const auto method = readTagOf(chain[1], Tag::compression), position = readTagOf(chain[1], Tag::jpegData);
  if (!method || method->wholeAt() != oldStyleJpeg || !position) return std::nullopt;
  // The tag counts from the TIFF header, which in an EXIF block lies somewhere inside the stream.
  return headerPosition_ + position->wholeAt();
}
