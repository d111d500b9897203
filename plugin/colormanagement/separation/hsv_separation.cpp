#include "colormanagement/separation/hsv_separation.h"

#include <algorithm>
#include <cmath>

#include "platform/byte_reader.h"

namespace {

constexpr int hueNodes = 49, valueNodes = 32, saturationNodes = 16;
constexpr int saturationStep = 4, valueStep = saturationNodes * saturationStep,
              hueStep = valueNodes * valueStep;
constexpr int hueCell = 8, saturationCell = 17;

float reciprocal(int value) {
  return value == 0 ? 0 : 1.0f / float(value);
}

/// Gives the hue in 64ths of the way from one primary or secondary colour to the next.
int hueOf(int red, int green, int blue, int largest, int range) {
  const auto hueFrom = [&](int start, int difference) {
    return float(difference) * reciprocal(range) + float(start);
  };
  float hue = red == largest     ? hueFrom(0, green - blue)
              : green == largest ? hueFrom(2, blue - red)
                                 : hueFrom(4, red - green);
  if (hue < 0) hue += 6;
  return int(std::nearbyint(hue * 256)) >> 2;
}

int saturationOf(int largest, int range) {
  return int(std::nearbyint(std::min(float(range) * reciprocal(largest), 255 / 256.0f) * 1024)) >> 2;
}

}  // namespace

HsvSeparationTable::HsvSeparationTable(std::span<const std::byte> file) {
  constexpr std::size_t headSize = 512;
  ByteReader reader(file);
  reader.skip(headSize);
  for (const std::byte stored : reader.bytes(hueNodes * hueStep)) nodes_.push_back(std::uint8_t(~stored));
  // The last nodes of the axes have neighbours too, whose weight is 0.
  nodes_.resize(nodes_.size() + hueStep + valueStep + saturationStep);

  const auto valueOfNode = [](int node) { return node * 255 / (valueNodes - 1); };
  for (int value = 0, node = 0; value < 256; ++value) {
    if (value == valueOfNode(node + 1)) ++node;
    valuePlaces_[value] = {node, value - valueOfNode(node), valueOfNode(node + 1) - valueOfNode(node)};
  }
}

std::array<std::uint8_t, 4> HsvSeparationTable::separate(std::uint8_t red, std::uint8_t green,
                                                         std::uint8_t blue) const {
  const int largest = std::max({red, green, blue}), range = largest - std::min({red, green, blue});
  const auto onAxis = [](int entry, int cell) { return AxisPlace{entry / cell, entry % cell, cell}; };
  const AxisPlace hue = onAxis(hueOf(red, green, blue, largest, range), hueCell),
                  value = valuePlaces_[largest],
                  saturation = onAxis(saturationOf(largest, range), saturationCell);
  const auto share = [](const AxisPlace& place, int isNext) {
    return isNext ? place.offset : place.width - place.offset;
  };

  // Weights are 256ths, rounded down; the cell's first node gets what remains.
  const std::uint8_t* first =
      &nodes_[hue.node * hueStep + value.node * valueStep + saturation.node * saturationStep];
  std::array<int, 4> sums{};
  for (int corner = 1; corner < 8; ++corner) {
    const int h = corner >> 2, v = corner >> 1 & 1, s = corner & 1;
    const int weight = share(hue, h) * share(value, v) * share(saturation, s) * 256 /
                       (hueCell * saturationCell * value.width);
    const std::uint8_t* node = first + h * hueStep + v * valueStep + s * saturationStep;
    for (std::size_t k = 0; k < sums.size(); ++k) sums[k] += weight * (node[k] - first[k]);
  }
  std::array<std::uint8_t, 4> inks;
  for (std::size_t k = 0; k < inks.size(); ++k) inks[k] = std::uint8_t(first[k] + (sums[k] >> 8));
  return inks;
}
