#include "imagefiles/tags/stored_iptc.h"

#include <algorithm>

#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/iptc_block.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"

namespace {

bool isBlank(std::span<const std::byte> bytes) {
  return std::ranges::count(bytes, std::byte{}) == std::ssize(bytes);
}

bool isStartOf(std::span<const std::byte> start, std::span<const std::byte> whole) {
  return start.size() < whole.size() && std::ranges::equal(start, whole.first(start.size()));
}

}  // namespace

StoredIptc readStoredIptc(const TiffMetadata& tags) {
  const auto own = tags.readTag(Tag::iptc), resources = tags.readTag(Tag::imageResources);
  const auto resource = resources ? findImageResource(resources->bytes, ImageResourceId::iptc) : std::nullopt;
  std::vector<std::vector<std::byte>> copies;
  if (own && !(resource && isStartOf(own->bytes, resource->data))) {
    copies = {own->bytes, own->bytes};
    convertTagValues(copies.back(), TagType::u32, ByteOrder::big);
  }
  if (resource) copies.push_back(resource->data);
  std::erase_if(copies, isBlank);
  const auto whole = std::ranges::find_if(copies, isWholeIptcBlock);
  if (whole != copies.end()) return {std::move(*whole)};
  if (!copies.empty()) return {std::move(copies.front()), false};
  const bool areTagsRead = bool(own) == bool(tags.directory().find(Tag::iptc)) &&
                           bool(resources) == bool(tags.directory().find(Tag::imageResources));
  return {{}, areTagsRead};
}
