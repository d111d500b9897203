#include "imagefiles/photocd/photocd_differences.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "platform/byte_reader.h"

namespace {

struct Code {
  std::uint8_t length = 0;  ///< 0 = no code begins like this
  std::int8_t difference = 0;
};

/// The code that each value of 16 bits begins with.
using CodeTable = std::vector<Code>;

/// Tables for luminance and the two chromas; the chroma tables may be missing.
std::array<CodeTable, 3> readCodeTables(ByteReader& bytes) {
  std::array<CodeTable, 3> tables;
  tables.fill(CodeTable(65536));
  for (CodeTable& table : tables) {
    const int last = bytes.u8();
    if (last == 0) break;
    for (int i = 0; i <= last; ++i) {
      const int length = bytes.u8() + 1;
      const unsigned code = bytes.u16();
      const auto difference = std::int8_t(bytes.u8());
      if (length > 16) throw DataError("PhotoCD code is too long");
      const unsigned count = 1U << (16 - length);
      std::fill_n(table.begin() + (code & ~(count - 1)), count, Code{std::uint8_t(length), difference});
    }
  }
  return tables;
}

/// Reads bits, the highest of each byte first. Behind the end there are only ones, which end the differences.
class BitReader {
 public:
  explicit BitReader(std::span<const std::byte> bytes) : bytes_(bytes) {}

  std::uint32_t next32() const {
    std::uint64_t window = ~std::uint64_t(0);
    const std::size_t first = std::min(position_ / 8, bytes_.size());
    std::memcpy(&window, bytes_.data() + first, std::min(sizeof window, bytes_.size() - first));
    return std::uint32_t(inByteOrder(window, ByteOrder::big) << position_ % 8 >> 32);
  }
  void skip(std::size_t bits) { position_ += bits; }
  void skipToNextByte() { position_ += 8 - position_ % 8; }

 private:
  std::span<const std::byte> bytes_;
  std::size_t position_ = 0;
};

/// Where the next difference belongs.
struct Place {
  int row = -1;           ///< -1 = not known
  std::size_t plane = 0;  ///< 0 luminance, 1 and 2 chroma
  int column = 0;
};

/// A chroma difference serves two rows and columns.
void addDifference(ImageView<std::uint8_t> picture, const Place& place, int difference) {
  const int size = place.plane == 0 ? 1 : 2;
  for (int y = place.row; y < std::min(place.row + size, picture.rows); ++y) {
    for (int x = place.column * size; x < (place.column + 1) * size; ++x) {
      std::uint8_t& sample = picture.pixel(x, y)[place.plane];
      sample = std::uint8_t(std::clamp(sample + difference, 0, 255));
    }
  }
}

}  // namespace

void addPhotoCdDifferences(ImageView<std::uint8_t> picture, std::span<const std::byte> bytes) {
  // Each row begins with a mark, its plane and its number. After a damaged place the next mark leads on.
  constexpr std::uint32_t rowMark = 0xFFFFFE, endMark = 0xFFFFFFFF;
  ByteReader reader(bytes, ByteOrder::big);
  const std::array<CodeTable, 3> tables = readCodeTables(reader);
  BitReader bits(bytes.subspan(reader.position()));
  Place place;
  for (std::uint32_t next = bits.next32(); next != endMark; next = bits.next32()) {
    const int rowLength = place.plane == 0 ? picture.width : picture.width / 2;
    if (next >> 8 == rowMark) {
      bits.skip(24);
      const std::uint32_t header = bits.next32() >> 16;
      bits.skip(16);
      place = {int(header >> 1 & 0x1FFF), std::max(header >> 14, 1U) - 1, 0};
      if (place.row == picture.rows) return;
      if (place.row > picture.rows) place.row = -1;
    } else if (place.row < 0 || place.column >= rowLength) {
      bits.skipToNextByte();
    } else if (const Code code = tables[place.plane][next >> 16]; code.length > 0) {
      if (code.difference != 0) addDifference(picture, place, code.difference);
      ++place.column;
      bits.skip(code.length);
    } else {
      place.column = rowLength;
    }
  }
}
