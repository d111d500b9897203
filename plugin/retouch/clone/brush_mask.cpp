/*
 * Gives each pixel of a brush its blending weight, and finds which shape a brush seen in a
 * mirrored or turned picture really has. The mask is filled row by row in parallel, which works
 * because the weights object is constant and each row writes only its own bytes. Most shapes count
 * from the nearer edge, the round ones from the centre.
 */
#include "retouch/clone/brush_mask.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "imaging/parallel_rows.h"

namespace {

// Records store these numbers, and the code for turned pictures relies on neighbours: 7 and 8, 10
// and 11, and 12 to 15 in this order.
enum Shape {
  cone = 1,
  wideBell,
  narrowBell,
  adjustableBell,
  diamond,
  pyramid,
  uprightCapsule,
  lyingCapsule,
  flat,
  uprightRidge,
  lyingRidge,
  domeOnBottom,
  domeOnTop,
  domeOnRight,
  domeOnLeft,
};

class BrushWeights {
 public:
  // The float constant lies just below 2.55, so 100 percent gives 254 and 40 percent gives 101.
  BrushWeights(int width, int height, const BrushTip& tip)
      : width_(width), height_(height), tip_(tip), fill_(int(tip.opacity * double(2.55F))) {}

  int at(int x, int y) const {
    // From the nearer edge.
    const int column = std::min(x, width_ - 1 - x), row = std::min(y, height_ - 1 - y);
    const int dx = halfWidth_ - column, dy = halfHeight_ - row;
    // The centre of an even side lies between two pixels. Were it rounded, a small brush would hardly paint.
    const auto fromCentre = [&] {
      const double columns = x - (width_ - 1) / 2.0, rows = y - (height_ - 1) / 2.0;
      return std::hypot(columns, rows * halfWidth_ / halfHeight_);
    };
    switch (Shape(tip_.shape)) {
      case cone:
        // The middle is 255 at any opacity; the opacity only sets how far the weight falls towards
        // the edge.
        return fromCentre() < halfWidth_ ? int(255 - fill_ * fromCentre() / halfWidth_) : 0;
      case wideBell:
        return bell(fromCentre(), 3);
      case narrowBell:
        return bell(fromCentre(), 3.5);
      case adjustableBell:
        return bell(fromCentre(), std::max(tip_.spread, 1) / 10.0);
      case diamond:
        return fill_ / 2 * row / halfHeight_ + fill_ / 2 * column / halfWidth_;
      case pyramid:
        return width_ >= height_ ? ring(column, row, halfWidth_, halfHeight_)
                                 : ring(row, column, halfHeight_, halfWidth_);
      case uprightCapsule:
        // The end quarters are half domes that meet the straight middle at equal weights. Below a
        // height of 4 the quarter is 0, no row is less than that, and `dome` is not called with a
        // zero divisor.
        return row < height_ / 4 ? dome(dx, height_ / 4 - row, halfWidth_, height_ / 4)
                                 : fill_ * column / halfWidth_;
      case lyingCapsule:
        return column < width_ / 4 ? dome(width_ / 4 - column, dy, width_ / 4, halfHeight_)
                                   : fill_ * row / halfHeight_;
      case flat:
        return fill_;
      case uprightRidge:
        return fill_ * column / halfWidth_;
      case lyingRidge:
        return fill_ * row / halfHeight_;
      case domeOnBottom:
        return dome(dx, height_ - y, halfWidth_, height_);
      case domeOnTop:
        return dome(dx, y, halfWidth_, height_);
      case domeOnRight:
        return dome(width_ - x, dy, width_, halfHeight_);
      case domeOnLeft:
        return dome(x, dy, width_, halfHeight_);
    }
    return 0;
  }

 private:
  /// Gives the distance in columns, within an ellipse of these radii.
  static double distance(int dx, int dy, int across, int down) {
    const double rows = std::trunc(double(dy) * across / down);
    return std::sqrt(rows * rows + double(dx) * dx);
  }

  int dome(int dx, int dy, int across, int down) const {
    // Corners beyond the ellipse would come out negative and wrap round in a byte.
    return std::max(int(fill_ - fill_ * distance(dx, dy, across, down) / across), 0);
  }

  int bell(double fromCentre, double divisor) const {
    // A larger divisor makes a narrower bell: with a half width of 20, divisor 3 gives a deviation
    // of 6.67 and a weight of 2 at the rim.
    const double deviation = halfWidth_ / divisor;
    return int(fill_ * std::exp(-fromCentre * fromCentre / (2 * deviation * deviation)));
  }

  // Stretches the distance on the shorter side to the longer one, then takes the smaller. For 40
  // by 20 pixels, rows 0 to 9 become 1 to 19, so both sides rise to the same height. 64 bits keep
  // the product from overflowing.
  int ring(int alongLonger, int alongShorter, int longer, int shorter) const {
    return int(std::min<std::int64_t>(alongLonger, (std::int64_t(alongShorter + 1) * longer - 1) / shorter) *
               fill_ / longer);
  }

  int width_, height_;
  // Members are initialised in the order of declaration, so the halves must stay below the sides.
  // Both are divisors, and the smallest brush of 2 keeps them at 1 or more.
  int halfWidth_ = width_ / 2, halfHeight_ = height_ / 2;
  BrushTip tip_;
  int fill_;
};

}  // namespace

BrushMask buildBrushMask(int width, int height, const BrushTip& tip) {
  if (tip.shape < 1 || tip.shape > brushShapeCount || std::min(width, height) < smallestBrush) return {};
  BrushMask mask(height, width, 1);
  const BrushWeights weights(width, height, tip);
  parallelRows(height, [&](int y) {
    const auto row = mask.view().row(y);
    // The weight fits a byte as long as the opacity is at most 100.
    for (int x = 0; x < width; ++x) row[x] = std::uint8_t(weights.at(x, y));
  });
  return mask;
}

int unorientBrushShape(int seenShape, const OrientationEntry& steps) {
  if (seenShape >= domeOnBottom && seenShape <= domeOnLeft) {
    // The side that each dome stands on, as a cell of three by three.
    constexpr std::array<Rect, 4> sides{{{1, 2, 2, 3}, {1, 0, 2, 1}, {2, 1, 3, 2}, {0, 1, 1, 2}}};
    // The cell is moved instead of the number, so every mixture of mirroring and turning works.
    // `sides` must keep the order of the enum, since the index found is added to its first dome.
    const Rect side = unorientRect(sides[seenShape - domeOnBottom], {0, 0, 3, 3}, steps);
    return domeOnBottom + int(std::ranges::find(sides, side) - sides.begin());
  }
  // Mirroring leaves these shapes alike; only a quarter turn swaps upright and lying, which are
  // neighbours in the enum.
  if (steps.turn && (seenShape == uprightCapsule || seenShape == uprightRidge)) return seenShape + 1;
  if (steps.turn && (seenShape == lyingCapsule || seenShape == lyingRidge)) return seenShape - 1;
  return seenShape;
}
