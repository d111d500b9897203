/*
 * Builds the bytes that put a changed directory behind an existing TIFF structure. Long values
 * come first, then the table of entries that points to them, then the link to the next directory.
 * `withAppendedTags` joins this to the old bytes and turns the first link to the new table.
 */
#include "imagefiles/tags/appended_directory.h"

#include <algorithm>
#include <limits>

#include "imagefiles/tags/tag_numbers.h"

AppendedDirectory appendDirectory(const TiffDirectory& directory, std::span<const TagEntry> tags,
                                  ByteOrder order, std::int64_t length) {
  ByteWriter out(order);
  // Everything in a TIFF structure starts at an even position.
  const auto nextPosition = [&] {
    // With a length of 101 and nothing written yet, one zero is added and the position is 102.
    out.zeros((std::size_t(length) + out.size()) % 2);
    return std::uint32_t(std::size_t(length) + out.size());
  };
  std::vector<TiffEntry> entries = directory.entries;
  for (TagEntry tag : tags) {
    // A new tag replaces the old one of the same number; if `tags` has a number twice, the last
    // one stays.
    std::erase_if(entries, [&](const TiffEntry& entry) { return entry.tag == tag.tag; });
    TiffEntry& entry = entries.emplace_back(TiffEntry{tag.tag, tag.type, std::uint32_t(tag.count())});
    // IPTC data are a string of bytes despite their type of numbers, and conversion would swap
    // them in groups of four.
    if (tag.tag != Tag::iptc) convertTagValues(tag.bytes, tag.type, order);
    ByteWriter field(order);
    // Up to 4 bytes stand in the entry itself, where longer values have their position.
    if (tag.bytes.size() <= entry.field.size()) {
      field.bytes(tag.bytes);
    } else {
      field.u32(nextPosition());
      out.bytes(tag.bytes);
    }
    std::ranges::copy(field.written(), entry.field.begin());
  }
  // TIFF wants the entries in ascending order of their tags.
  std::ranges::stable_sort(entries, {}, &TiffEntry::tag);
  const std::uint32_t position = nextPosition();
  out.u16(std::uint16_t(entries.size()));
  for (const TiffEntry& entry : entries) {
    out.u16(entry.tag);
    out.u16(std::uint16_t(entry.type));
    out.u32(entry.count);
    out.bytes(entry.field);
  }
  out.u32(directory.next);
  // The casts above may have cut off numbers by now, but then the result is dropped here.
  if (length + std::ssize(out.written()) > std::numeric_limits<std::uint32_t>::max() ||
      entries.size() > std::numeric_limits<std::uint16_t>::max())
    throw DataError("too long for a TIFF file");
  return {out.take(), position};
}

std::vector<std::byte> withAppendedTags(std::vector<std::byte> structure, std::span<const TagEntry> tags) {
  // The link to the first directory follows the byte order mark and the number 42, 2 bytes each.
  constexpr std::size_t firstLink = 4;
  CblMemoryStream stream(structure);
  const TiffMetadata old(stream);
  if (old.directory().position == 0) throw DataError("no directory");
  const AppendedDirectory added =
      appendDirectory(old.directory(), tags, old.byteOrder(), std::ssize(structure));
  ByteWriter out(old.byteOrder());
  out.bytes(structure);
  out.bytes(added.bytes);
  out.replace(firstLink, added.position);
  return out.take();
}

TagEntry textTag(std::uint16_t tag, std::string_view text) {
  ByteWriter bytes;
  bytes.characters(text);
  bytes.zeros(1);
  return {tag, TagType::ascii, bytes.take()};
}

TagEntry iptcTag(std::vector<std::byte> iptc) {
  // Fills up with zeros to whole 32-bit numbers: 10 bytes become 12.
  iptc.resize((iptc.size() + 3) / 4 * 4);
  return {Tag::iptc, TagType::u32, std::move(iptc)};
}
