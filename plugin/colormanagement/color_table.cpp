/*
 * Looks colours up in a three-dimensional grid and interpolates between the nodes. `Interpolation`
 * splits each sample into a node and a fraction, in integers for bytes and in floating point for
 * doubles, so that one lookup serves both. The lookup then picks the tetrahedron of the cell that
 * holds the colour and blends its four corners.
 */
#include "colormanagement/color_table.h"

#include <algorithm>

#include "colormanagement/pixel_rows.h"

namespace {

/// A position on one axis: the node below it, and how far it lies towards the next.
template <class Weight>
struct AxisPlace {
  std::size_t node;
  Weight fraction;
};

/// How samples are split into places, and sums of weighted nodes turned into samples. `one` is the whole
/// weight.
template <class Sample>
struct Interpolation;

template <>
struct Interpolation<std::uint8_t> {
  using Weight = std::int32_t;
  static constexpr int bits = 16;
  // A node comes every 8 levels, so 100 is node 12 with a rest of 4, which becomes 4 * 8192 =
  // 32768, half the weight. 255 still belongs to node 31, so the next node exists.
  static constexpr Weight one = 1 << bits, step = 256 / 32;
  static AxisPlace<Weight> place(std::uint8_t value) {
    return {std::size_t(value / step), value % step * (one / step)};
  }
  static std::uint8_t finish(Weight sum) { return std::uint8_t(std::clamp(sum, 0, 256 * one - 1) >> bits); }
};

template <>
struct Interpolation<double> {
  using Weight = double;
  static constexpr Weight one = 1;
  static AxisPlace<Weight> place(double value) {
    // Full scale gives 31.9995 and not 32, so the node above stays within the grid.
    const double position = std::clamp(value, 0.0, 1.0) * (65535.0 / 2048);
    const auto node = std::size_t(position);
    return {node, position - double(node)};
  }
  static double finish(Weight sum) { return std::clamp(sum, 0.0, 1.0); }
};

}  // namespace

template <class Sample>
Sample ColorTable<Sample>::nodeValue(int node) {
  if constexpr (std::is_same_v<Sample, double>) {
    // The last node would lie just past full scale, at 65536 or 256, and is capped; as a byte 256
    // would wrap to 0.
    return std::min(2048 * node, 65535) / 65535.0;
  } else {
    return std::uint8_t(std::min(8 * node, 255));
  }
}

template <class Sample>
ColorTable<Sample>::ColorTable() {
  values_.reserve(valueCount);
  // Red changes slowest and blue fastest. The offsets in the lookup, 3267 for red, 99 for green
  // and 3 for blue, depend on this order.
  for (int red = 0; red < nodes; ++red) {
    for (int green = 0; green < nodes; ++green) {
      for (int blue = 0; blue < nodes; ++blue)
        values_.insert(values_.end(), {nodeValue(red), nodeValue(green), nodeValue(blue)});
    }
  }
}

template <class Sample>
typename ColorTable<Sample>::Color ColorTable<Sample>::operator()(const Color& color) const {
  using Step = Interpolation<Sample>;
  using Weight = typename Step::Weight;
  constexpr Weight one = Step::one;
  constexpr std::size_t toBlue = 3, toGreen = nodes * toBlue, toRed = nodes * toGreen;

  const auto [redNode, red] = Step::place(color[0]);
  const auto [greenNode, green] = Step::place(color[1]);
  const auto [blueNode, blue] = Step::place(color[2]);
  const Sample* cell = &values_[redNode * toRed + greenNode * toGreen + blueNode * toBlue];

  // A cell consists of four tetrahedra at every other corner and one in the middle. The result is a corner
  // plus weighted steps to the three others.
  struct Tetrahedron {
    std::size_t corner, others[3];
    Weight weights[3];
  };
  const auto tetrahedron = [&]() -> Tetrahedron {
    // The four outer tetrahedra start at the cell's own node and at the corners two steps away
    // from it. The weights are distances from the starting corner along each axis.
    if (red + green + blue <= one) return {0, {toBlue, toGreen, toRed}, {blue, green, red}};
    const std::size_t far = toRed + toGreen + toBlue;
    if (green + blue - red >= one)
      return {toGreen + toBlue, {toGreen, toBlue, far}, {one - blue, one - green, red}};
    if (blue + red - green >= one)
      return {toRed + toBlue, {toRed, far, toBlue}, {one - blue, green, one - red}};
    if (green + red - blue >= one)
      return {toRed + toGreen, {far, toRed, toGreen}, {blue, one - green, one - red}};
    // What is left is the middle one. With all fractions at one half each weight is a quarter, and
    // a quarter remains for the far corner. Halving loses nothing in integers, as byte fractions
    // are multiples of 8192.
    return {far,
            {toBlue, toGreen, toRed},
            {(one + blue - green - red) / 2, (one + green - blue - red) / 2, (one + red - blue - green) / 2}};
  }();

  Color result;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    const Weight corner = cell[tetrahedron.corner + channel];
    Weight sum = corner * one;
    for (std::size_t i = 0; i < 3; ++i)
      sum += tetrahedron.weights[i] * (Weight(cell[tetrahedron.others[i] + channel]) - corner);
    result[channel] = Step::finish(sum);
  }
  return result;
}

void applyColorTable(const ColorTable<std::uint8_t>& table, ImageView<std::uint8_t> rows,
                     SampleLayout layout) {
  convertPixels(rows, rows, layout, [&](const auto& pixel, const auto&) {
    // The lookup reads all three samples before any is overwritten, as source and destination are
    // the same rows.
    const auto [red, green, blue] = table({pixel[0], pixel[1], pixel[2]});
    pixel[0] = red, pixel[1] = green, pixel[2] = blue;
  });
}

// The members are defined here and not in the header, so other sample types would fail to link.
template class ColorTable<std::uint8_t>;
template class ColorTable<double>;
