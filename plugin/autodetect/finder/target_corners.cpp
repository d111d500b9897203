/*
 * Moves a rough quad's corners to where the outer edges of a target's corner patches meet. Two
 * short walks at each corner, from the dark patch out to the paper, give one point on each
 * adjoining side. A side is then the line through the points found near both its ends, and
 * neighbouring sides are crossed. A single failed walk gives up the whole quad.
 */
#include "autodetect/finder/target_corners.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int patchesAlong = 38, patchesAcross = 27;

/// Where the outer edges of a corner's patch were met.
struct CornerEdges {
  DoublePoint towardsPrevious, towardsNext;
};

std::optional<CornerEdges> probeCorner(ImageView<const std::uint16_t> samples, DoublePoint previous,
                                       DoublePoint corner, DoublePoint next) {
  const bool previousIsShorter = vectorLength2(previous - corner) < vectorLength2(next - corner);
  // Both offsets are half a patch: with sides of 270 and 380 pixels each is 5 pixels long, so the
  // walks start in the patch's middle and end 5 pixels outside the quad.
  const DoublePoint a = 0.5 / (previousIsShorter ? patchesAcross : patchesAlong) * (previous - corner);
  const DoublePoint b = 0.5 / (previousIsShorter ? patchesAlong : patchesAcross) * (next - corner);
  const auto first = findEdgeAlongLine(samples, corner + a + b, corner + a - b);
  const auto second = findEdgeAlongLine(samples, corner + a + b, corner - a + b);
  if (!first || !second) return std::nullopt;
  return CornerEdges{*first, *second};
}

}  // namespace

std::optional<DoublePoint> findEdgeAlongLine(ImageView<const std::uint16_t> samples, DoublePoint start,
                                             DoublePoint end) {
  const auto rounded = [](DoublePoint point) {
    return DoublePoint{std::round(point.x), std::round(point.y)};
  };
  const auto isInside = [&](DoublePoint pixel) {
    return pixel.x >= 0 && pixel.y >= 0 && pixel.x < samples.width && pixel.y < samples.rows;
  };
  const auto sample = [&](DoublePoint pixel, int channel) {
    return int(samples.plane(int(pixel.y), channel)[std::size_t(pixel.x)]);
  };
  const DoublePoint first = rounded(start), last = rounded(end), way = last - first;
  if (!isInside(first) || !isInside(last)) return std::nullopt;

  const int channel =
      std::ranges::min({0, 1, 2}, {}, [&](int candidate) { return sample(first, candidate); });
  const int threshold = (sample(first, channel) + sample(last, channel)) / 2;
  // Each step moves one pixel along the longer axis. If 15 is the first light pixel, a walk from x
  // = 10 to 20 gives 14, and one from 20 to 10 gives 17.
  const double longer = std::abs(way.y) >= std::abs(way.x) ? way.y : way.x, steps = std::abs(longer);
  // Equal ends make no step, so nothing is divided by zero.
  for (int step = 0; step < steps; ++step) {
    if (sample(rounded(first + step / steps * way), channel) <= threshold) continue;
    // A pixel's place is its top left corner, which is its far side on the way up or to the left.
    return first + (step - (longer < 0 ? 2 : 1)) / steps * way;
  }
  return std::nullopt;
}

std::optional<Quad> refineTargetCorners(ImageView<const std::uint16_t> samples, const Quad& quad) {
  std::array<CornerEdges, 4> edges;
  for (std::size_t i = 0; i < 4; ++i) {
    const auto found = probeCorner(samples, quad[(i + 3) % 4], quad[i], quad[(i + 1) % 4]);
    if (!found) return std::nullopt;
    edges[i] = *found;
  }
  Quad corners;
  // This needs the edges of both neighbouring corners, so it can't join the loop above.
  for (std::size_t i = 0; i < 4; ++i) {
    const auto [first, second] = edges[i];
    const DoublePoint back = edges[(i + 3) % 4].towardsNext - first,
                      on = edges[(i + 1) % 4].towardsPrevious - second;
    // Only the share of `back` is used, so the direction of `on` doesn't matter.
    const auto crossing = decomposeVector2(back, on, second - first);
    if (!crossing) return std::nullopt;
    corners[i] = first + crossing->x * back;
  }
  return corners;
}
