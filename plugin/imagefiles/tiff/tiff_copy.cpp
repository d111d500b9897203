#include "imagefiles/tiff/tiff_copy.h"

#include <algorithm>
#include <limits>

#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "platform/files/new_file.h"

namespace {

/// The tags that the blocks become.
std::vector<TagEntry> tagsOf(const MetadataBlocks& blocks) {
  std::vector<TagEntry> tags;
  if (!blocks.description.empty()) {
    const auto text = std::as_bytes(std::span(blocks.description.c_str(), blocks.description.size() + 1));
    tags.push_back({Tag::imageDescription, TagType::ascii, {text.begin(), text.end()}});
  }
  if (!blocks.iptc.empty()) {
    tags.push_back({Tag::iptc, TagType::u32, blocks.iptc});
    tags.back().bytes.resize((blocks.iptc.size() + 3) / 4 * 4);
  }
  if (!blocks.imageResources.empty()) {
    tags.push_back({Tag::imageResources, TagType::u8, blocks.imageResources});
  }
  return tags;
}

/// Appends a value and returns its position. Everything in a TIFF file starts at even positions.
std::uint32_t append(NewFile& file, std::span<const std::byte> bytes) {
  const std::int64_t position = file.tell() + file.tell() % 2;
  if (position > std::numeric_limits<std::uint32_t>::max()) throw DataError("too long for a TIFF file");
  file.seek(position);
  file.write(bytes);
  return std::uint32_t(position);
}

/// Appends a value and makes the entry that points to it.
TiffEntry appendTag(NewFile& file, const TagEntry& tag, ByteOrder order) {
  TiffEntry entry{tag.tag, tag.type, std::uint32_t(tag.count())};
  if (tag.bytes.size() <= entry.field.size()) {
    std::ranges::copy(tag.bytes, entry.field.begin());
  } else {
    ByteWriter position(order);
    position.u32(append(file, tag.bytes));
    std::ranges::copy(position.written(), entry.field.begin());
  }
  return entry;
}

std::vector<std::byte> directoryBytes(const std::vector<TiffEntry>& entries, ByteOrder order) {
  ByteWriter out(order);
  out.u16(std::uint16_t(entries.size()));
  for (const TiffEntry& entry : entries) {
    out.u16(entry.tag);
    out.u16(std::uint16_t(entry.type));
    out.u32(entry.count);
    out.bytes(entry.field);
  }
  out.u32(0);
  return out.take();
}

void copyContents(CblFileStream& source, NewFile& copy) {
  std::vector<std::byte> portion(1 << 19);
  source.rewind();
  while (const std::size_t count = source.read(portion.data(), portion.size())) {
    if (!copy.write(std::span(portion).first(count))) return;
  }
}

}  // namespace

/// What the file holds keeps its place, so that everything which points to a place in it stays right. New
/// directories and values follow at the end.
bool copyWithNewMetadata(CblFileStream& source, const MetadataBlocks& blocks,
                         const std::string& targetPath) try {
  constexpr std::size_t mostImages = 0xFFFF;
  const TiffMetadata file(source);
  const ByteOrder order = file.byteOrder();
  const std::vector<TiffDirectory> chain = file.readDirectoryChain(mostImages);
  if (chain.empty() || chain.back().next != 0) return false;

  NewFile copy(targetPath);
  copyContents(source, copy);
  const std::vector<TagEntry> tags = tagsOf(blocks);
  std::int64_t link = 4;
  for (const TiffDirectory& directory : chain) {
    std::vector<TiffEntry> entries = directory.entries;
    for (const TagEntry& tag : tags) {
      std::erase_if(entries, [&](const TiffEntry& entry) { return entry.tag == tag.tag; });
      entries.push_back(appendTag(copy, tag, order));
    }
    std::ranges::stable_sort(entries, {}, &TiffEntry::tag);
    const std::uint32_t position = append(copy, directoryBytes(entries, order));
    const std::int64_t end = copy.tell();
    ByteWriter position32(order);
    position32.u32(position);
    copy.seek(link);
    copy.write(position32.written());
    copy.seek(end);
    link = end - 4;
  }
  return copy.commit();
} catch (const DataError&) {
  return false;
}
