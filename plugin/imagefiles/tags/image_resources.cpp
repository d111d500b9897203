#include "imagefiles/tags/image_resources.h"

#include "platform/byte_reader.h"

std::optional<ImageResource> findImageResource(std::span<const std::byte> block, int id) {
  constexpr std::size_t smallestResource = 12;
  ByteReader in(block, ByteOrder::big);
  try {
    while (in.remaining() >= smallestResource) {
      in.skip(4);
      const int foundId = in.u16();
      const std::size_t nameLength = in.u8();
      const std::string_view name = in.characters(nameLength);
      if (nameLength % 2 == 0) in.skip(1);
      const std::size_t length = in.u32();
      const auto data = in.bytes(length);
      if (foundId == id) return ImageResource{std::string(name), {data.begin(), data.end()}};
      if (length % 2 != 0) in.skip(1);
    }
  } catch (const DataError&) {
    // What follows the damage can't be found.
  }
  return std::nullopt;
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
