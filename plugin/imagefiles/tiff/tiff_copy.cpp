/*
 * Copies a TIFF byte for byte and appends a fresh directory with the new metadata for each image.
 * The links are rewired in turn: the header's leads to the first new directory, and each new one's
 * own link is overwritten when the next is written.
 */
#include "imagefiles/tiff/tiff_copy.h"

#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "platform/files/new_file.h"

namespace {

/// The tags that the blocks become.
std::vector<TagEntry> tagsOf(const MetadataBlocks& blocks) {
  std::vector<TagEntry> tags;
  if (!blocks.description.empty()) tags.push_back(textTag(Tag::imageDescription, blocks.description));
  if (!blocks.iptc.empty()) tags.push_back(iptcTag(blocks.iptc));
  if (!blocks.imageResources.empty()) {
    tags.push_back({Tag::imageResources, TagType::u8, blocks.imageResources});
  }
  return tags;
}

void copyContents(CblFileStream& source, NewFile& copy) {
  std::vector<std::byte> portion(1 << 19);
  source.rewind();
  while (const std::size_t count = source.read(portion.data(), portion.size())) {
    if (!copy.write(std::span(portion).first(count))) return;
  }
}

}  // namespace

std::int64_t writeNewDirectory(NewFile& copy, const AppendedDirectory& directory, ByteOrder order,
                               std::int64_t link) {
  copy.write(directory.bytes);
  const std::int64_t end = copy.tell();
  ByteWriter position(order);
  position.u32(directory.position);
  copy.seek(link);
  copy.write(position.written());
  // Back to the end, since the next directory is laid out for the place that `copy.tell()` gives.
  copy.seek(end);
  // The link is the last four bytes appended: an end at 1000 gives 996.
  return end - std::int64_t(position.size());
}

/// What the file holds keeps its place, so that everything which points to a place in it stays right. New
/// directories and values follow at the end.
bool copyWithNewMetadata(CblFileStream& source, const MetadataBlocks& blocks,
                         const std::string& targetPath) try {
  constexpr std::size_t mostImages = 0xFFFF;
  const TiffMetadata file(source);
  const ByteOrder order = file.byteOrder();
  const std::vector<TiffDirectory> chain = file.readDirectoryChain(mostImages);
  // A chain with a link left over is longer than was read, and its last images would drop out of
  // the copy.
  if (chain.empty() || chain.back().next != 0) return false;

  NewFile copy(targetPath);
  copyContents(source, copy);
  const std::vector<TagEntry> tags = tagsOf(blocks);
  // Bytes 4 to 7 of a TIFF header hold the position of the first directory.
  std::int64_t link = 4;
  for (const TiffDirectory& directory : chain) {
    link = writeNewDirectory(copy, appendDirectory(directory, tags, order, copy.tell()), order, link);
  }
  return copy.commit();
} catch (const DataError&) {
  return false;
}
