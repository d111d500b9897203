/*
 * Turns a few points into a smooth lookup table. The points go into a spline, which adds one point
 * at each end and solves for its second derivatives in the constructor; after that it is only
 * read. Sampling walks the sections and the table entries together, in rising x, and hands each
 * value to a converter that brings it into the output type's range. The public functions differ
 * only in number type and output width.
 */
#include "tonal/spline.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <limits>

namespace {

constexpr std::size_t largestCount = 100;

/// One section of the curve: the value at `x` + d is `value` + d * (`slope` + d * (`bend` + d * `twist`)).
template <class Real>
struct Section {
  Real x, value, slope, bend, twist;
};

/// The points of a spline and one extra point at each end, where the curve stops bending.
template <class Real>
class Spline {
 public:
  template <class Coordinate>
  Spline(std::span<const Coordinate> x, std::span<const Coordinate> y) : count_(x.size() + 2) {
    assert(x.size() >= 2 && count_ <= largestCount && x.size() == y.size());
    for (std::size_t i = 1; i + 1 < count_; ++i) {
      x_[i] = Real(x[i - 1]);
      y_[i] = Real(y[i - 1]);
      // Equal or falling x would make a section's width zero or negative, and the slopes divide by
      // it; 10, 10, 11 becomes 10, 11, 12.
      if (i > 1 && !(x_[i] > x_[i - 1])) x_[i] = x_[i - 1] + 1;
    }
    const std::size_t end = count_ - 1;
    // The mirrored points continue the first and last chords, so `right` is 0 at both real ends,
    // apart from rounding. The bend there need not be 0, though: the first becomes -1/4 of the
    // second.
    x_[0] = 2 * x_[1] - x_[2];
    y_[0] = 2 * y_[1] - y_[2];
    x_[end] = 2 * x_[end - 1] - x_[end - 2];
    y_[end] = 2 * y_[end - 1] - y_[end - 2];
    solveBends();
  }

  std::size_t sections() const { return count_ - 3; }
  /// Tells where section `index` begins; the one after the last is the end.
  double knot(std::size_t index) const { return double(x_[index + 1]); }
  Real lastValue() const { return y_[count_ - 2]; }

  Section<Real> section(std::size_t index) const {
    const std::size_t i = index + 1;
    const Real width = x_[i + 1] - x_[i];
    return {x_[i], y_[i], (y_[i + 1] - y_[i]) / width - width * (2 * bend_[i] + bend_[i + 1]) / 6,
            bend_[i] / 2, (bend_[i + 1] - bend_[i]) / (6 * width)};
  }

 private:
  /// Finds the second derivatives that make the sections meet smoothly; those of the extra points are 0.
  void solveBends() {
    std::array<Real, largestCount> diagonal{}, right{};
    const std::size_t last = count_ - 2;
    for (std::size_t i = 1; i <= last; ++i) {
      diagonal[i] = 2 * (x_[i + 1] - x_[i - 1]);
      right[i] = 6 * ((y_[i + 1] - y_[i]) / (x_[i + 1] - x_[i]) - (y_[i] - y_[i - 1]) / (x_[i] - x_[i - 1]));
    }
    for (std::size_t i = 1; i < last; ++i) {
      const Real width = x_[i + 1] - x_[i];
      const Real factor = width / diagonal[i];
      diagonal[i + 1] -= factor * width;
      right[i + 1] -= factor * right[i];
    }
    // Starts at the far end, where `bend_[last + 1]` is still the 0 it was initialized with.
    for (std::size_t i = last; i >= 1; --i)
      bend_[i] = (right[i] - (x_[i + 1] - x_[i]) * bend_[i + 1]) / diagonal[i];
  }

  std::size_t count_;
  std::array<Real, largestCount> x_{}, y_{}, bend_{};
};

/// Sends the curve's value at every equally spaced position through `convert`.
template <class Real, class Coordinate, class Out, class Convert>
void sample(std::span<const Coordinate> x, std::span<const Coordinate> y, std::span<Out> out,
            const Convert& convert) {
  if (out.empty()) return;
  const Spline<Real> spline(x, y);
  const int last = int(out.size()) - 1;
  const double first = spline.knot(0), step = (spline.knot(spline.sections()) - first) / last;
  int k = 0;
  for (std::size_t i = 0; i < spline.sections(); ++i) {
    const Section<Real> section = spline.section(i);
    // An entry that falls on a knot belongs to the section after it. With points at 0, 10 and 20
    // and five entries the step is 5, so the first section fills entries 0 and 1, the second 2 and
    // 3.
    const int end = std::min(last, int(std::ceil((spline.knot(i + 1) - first) / step)));
    for (; k < end; ++k) {
      const Real distance = Real(first + k * step) - section.x;
      out[k] = convert(section.value +
                       distance * (section.slope + distance * (section.bend + distance * section.twist)));
    }
  }
  // Takes the last point directly, as a rounding error just below 255 would be cut to 254.
  out.back() = convert(spline.lastValue());
}

template <class Out>
constexpr auto cutToLevel = [](auto value) {
  constexpr auto largest = decltype(value)(std::numeric_limits<Out>::max());
  return static_cast<Out>(int(std::min(std::max(value, decltype(value)(0)), largest)));
};

}  // namespace

void sampleSplineTo8BitTable(std::span<const int> x, std::span<const int> y, std::span<std::uint8_t> out) {
  sample<float>(x, y, out, cutToLevel<std::uint8_t>);
}

void sampleIntSplineTo16BitTable(std::span<const int> x, std::span<const int> y,
                                 std::span<std::uint16_t> out) {
  sample<float>(x, y, out, cutToLevel<std::uint16_t>);
}

void sampleSplineTo16BitTable(std::span<const double> x, std::span<const double> y,
                              std::span<std::uint16_t> out) {
  sample<double>(x, y, out, cutToLevel<std::uint16_t>);
}
