#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// The older kind of separation: inks by hue, value and saturation of 8-bit colours.
class HsvSeparationTable {
 public:
  /// It takes the contents of its file. Throws `DataError` when they are too short.
  explicit HsvSeparationTable(std::span<const std::byte> file);

  std::array<std::uint8_t, 4> separate(std::uint8_t red, std::uint8_t green, std::uint8_t blue) const;

 private:
  /// A place on an axis: `offset` steps behind a node, of `width` to the next.
  struct AxisPlace {
    int node, offset, width;
  };

  std::vector<std::uint8_t> nodes_;  ///< four inks each; by hue, then value, then saturation
  std::array<AxisPlace, 256> valuePlaces_;
};
