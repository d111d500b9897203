#include "imagefiles/tags/print_image_matching.h"

#include <algorithm>

#include "imagefiles/tags/tag_numbers.h"

namespace {

constexpr std::uint16_t versionField = 0xFFFF;

struct PrintImValue {
  std::uint16_t firstId, lastId;
  std::size_t size;
  TagType elements;  ///< what changes with the byte order
};

constexpr PrintImValue knownValues[] = {
    {1, 1, 4, TagType::u16},   {2, 2, 4, TagType::u32},    {3, 3, 72, TagType::u32},
    {7, 10, 4, TagType::u32},  {11, 11, 24, TagType::u32}, {12, 13, 4, TagType::u8},
    {14, 14, 12, TagType::u8}, {256, 263, 4, TagType::u8}, {272, 272, 4, TagType::u8},
};

const PrintImValue* findValue(std::uint16_t id) {
  const auto found = std::ranges::find_if(
      knownValues, [&](const PrintImValue& value) { return value.firstId <= id && id <= value.lastId; });
  return found == std::end(knownValues) ? nullptr : &*found;
}

void setField(std::span<ExifField> fields, std::uint16_t id, std::vector<std::byte> value) {
  const auto field = std::ranges::find_if(fields, [&](const ExifField& candidate) {
    return candidate.directory == Tag::printImageMatching && candidate.tag == id && candidate.value.empty();
  });
  if (field != fields.end()) field->value = std::move(value);
}

/// Values of up to 4 bytes stand in the entry itself. Throws `DataError`.
std::vector<std::byte> readPrintImValue(const PrintImValue& known, std::span<const std::byte> field,
                                        std::span<const std::byte> block, ByteOrder order,
                                        const ReadFileBytes* readFromFile) {
  std::vector<std::byte> value(field.begin(), field.end());
  if (known.size > field.size()) {
    const std::uint32_t position = ByteReader(field, order).u32();
    if (readFromFile) {
      value = (*readFromFile)(position, known.size);
    } else {
      ByteReader in(block);
      in.seek(position);
      const auto bytes = in.bytes(known.size);
      value.assign(bytes.begin(), bytes.end());
    }
  }
  convertTagValues(value, known.elements, order);
  return value;
}

}  // namespace

void readPrintImFields(std::span<ExifField> fields, std::span<const std::byte> block, ByteOrder order,
                       const ReadFileBytes& readFromFile) {
  constexpr std::size_t versionStart = 8, countStart = 14, headerSize = 16, entrySize = 6;
  if (block.size() < headerSize) return;
  ByteReader in(block, order);
  in.seek(versionStart);
  const std::string version(in.characters(4));
  const std::string versionText = version.substr(0, 2) + "." + version.substr(2);
  const auto versionBytes = std::as_bytes(std::span(versionText));
  setField(fields, versionField, {versionBytes.begin(), versionBytes.end()});

  in.seek(countStart);
  std::size_t count = in.u16();
  if (count > 255) {
    // Some cameras write the block in the other byte order than the file.
    order = order == ByteOrder::little ? ByteOrder::big : ByteOrder::little;
    in.setOrder(order);
    in.seek(countStart);
    count = in.u16();
  }
  const bool valuesInBlock = version >= "0205";
  for (; count > 0 && in.remaining() >= entrySize; --count) {
    const std::uint16_t id = in.u16();
    const auto field = in.bytes(4);
    const PrintImValue* known = findValue(id);
    if (!known) continue;
    try {
      setField(fields, id,
               readPrintImValue(*known, field, block, order, valuesInBlock ? nullptr : &readFromFile));
    } catch (const DataError&) {
      // The other fields are still good.
    }
  }
}
