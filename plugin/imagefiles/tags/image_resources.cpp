#include "imagefiles/tags/image_resources.h"

#include "platform/byte_reader.h"

namespace {

struct ResourcePlace {
  std::size_t start = 0, end = 0;  ///< For a missing resource both are the end of the readable ones.
  std::optional<ImageResource> resource = {};
};

ResourcePlace locateImageResource(std::span<const std::byte> block, int id) {
  constexpr std::size_t smallestResource = 12;
  ByteReader in(block, ByteOrder::big);
  std::size_t start = 0;
  try {
    // Some programs fill the block up with zeros.
    for (; in.remaining() >= smallestResource && in.u32() != 0; start = in.position()) {
      const int foundId = in.u16();
      const std::size_t nameLength = in.u8();
      const std::string_view name = in.characters(nameLength);
      if (nameLength % 2 == 0) in.skip(1);
      const auto data = in.bytes(in.u32());
      if (data.size() % 2 != 0 && !in.atEnd()) in.skip(1);
      if (foundId == id)
        return {start, in.position(), ImageResource{std::string(name), {data.begin(), data.end()}}};
    }
  } catch (const DataError&) {
    // What follows the damage can't be found.
  }
  return {start, start};
}

}  // namespace

std::optional<ImageResource> findImageResource(std::span<const std::byte> block, int id) {
  return locateImageResource(block, id).resource;
}

std::vector<std::byte> withImageResource(std::span<const std::byte> block, int id,
                                         std::span<const std::byte> data) {
  const ResourcePlace place = locateImageResource(block, id);
  ByteWriter out(ByteOrder::big);
  out.bytes(block.first(place.start));
  out.zeros(out.size() % 2);
  writeImageResource(out, id, data);
  out.bytes(block.subspan(place.end));
  return out.take();
}

void writeImageResource(ByteWriter& block, int id, std::span<const std::byte> data, std::string_view name) {
  block.characters("8BIM");
  block.u16(std::uint16_t(id));
  block.u8(std::uint8_t(name.size()));
  block.characters(name);
  block.zeros(1 - name.size() % 2);
  block.u32(std::uint32_t(data.size()));
  block.bytes(data);
  block.zeros(data.size() % 2);
}
