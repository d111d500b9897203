#include <cstdint>
#include <cstdlib>

#include "imagefiles/jpeg/jpeg_segments.h"
#include "imagefiles/tags/appended_directory.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/iptc_fields.h"
#include "imagefiles/tags/tag_numbers.h"
#include "platform/files/new_file.h"

/// The bytes are taken for each thing that a caption is written into.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const auto bytes = std::as_bytes(std::span(data, size));
  const CblIptcBlock block(bytes);
  const std::vector<std::byte> written = block.serialise();
  if (CblIptcBlock(written) != block) std::abort();
  formatIptcText(mergeIptcBlocks(block, block), {.hasLabels = false});
  findImageResource(withImageResource(bytes, ImageResourceId::iptc, written), ImageResourceId::iptc);
  try {
    const TagEntry description = textTag(Tag::imageDescription, "caption");
    withAppendedTags({bytes.begin(), bytes.end()}, {&description, 1});
  } catch (const DataError&) {
  }
  try {
    CblMemoryStream stream(std::vector(bytes.begin(), bytes.end()));
    NewFile nowhere(NewFile::InFolder{});
    JpegSegments(stream).write(-1, nowhere);
  } catch (const DataError&) {
  }
  return 0;
}
