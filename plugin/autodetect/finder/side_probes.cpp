/*
 * Measures where the outline of a box really lies in a bitmap, by sampling colours on short probes
 * that cross each side from outside to inside. A probe yields at most one point, placed between
 * pixels. The points of all four sides first settle one common angle, and only then does each side
 * get its place, since places are measured along the turned axes. The whole round runs twice, the
 * second time from the box that the first has found.
 */
#include "autodetect/finder/side_probes.h"

#include <algorithm>
#include <vector>

#include "imaging/numbers/ranking.h"

namespace {

// Lengths are pixels.
constexpr double probeSpacing = 2;
/// Corners are often round or worn.
constexpr double cornerMargin = 3;
/// An edge begins so far before its steepest step.
constexpr int edgeWidth = 2;
/// A change counts as steep when it has this share of the steepest on its probe, or so many levels a pixel.
constexpr float steepShare = 0.6F, steeperThanShadow = 16;
constexpr double shortestBaseline = 8, supportTolerance = 1.5;
constexpr std::size_t fewestPoints = 3;

/// Where the probes of one side met an edge, in their order along it.
struct SidePoints {
  std::vector<DoublePoint> points;
  int probes = 0;
};

/// Walks from `start` to the first steep change of colour; gives the steps to where half
/// of that change is done.
std::optional<double> halfWayCrossing(const Bitmap& bitmap, DoublePoint start, DoublePoint step, int steps,
                                      const SideProbing& probing) {
  std::vector<ProbedColor> colors;
  for (int at = 0; at <= steps + edgeWidth; ++at) {
    const auto color = colorBetweenPixels(bitmap, start + at * step);
    // A probe that begins outside the bitmap gives nothing. One that leaves it later repeats its
    // last colour, so that the bitmap's border makes no step of its own.
    if (!color && colors.empty()) return std::nullopt;
    colors.push_back(color ? *color : colors.back());
  }
  const auto slope = [&](int at) { return colorDifference(colors[at], colors[at - 1]); };
  float steepest = 0;
  for (int at = 1; at <= steps; ++at) steepest = std::max(steepest, slope(at));
  // The share keeps this below the steepest slope, so the search ends within `steps`. The cap lets
  // a clear first edge win over a stronger one behind it: for slopes of 8 and 60 and a contrast of
  // 10 it is min(36, 5) = 5, and the first is taken. With `passesShadows` it is 16, and the first
  // is passed over.
  const float steep =
      std::min(steepShare * steepest, probing.passesShadows ? steeperThanShadow : probing.contrast / 2);
  int edge = 1;
  while (slope(edge) < steep) ++edge;
  while (edge < steps && slope(edge + 1) > slope(edge)) ++edge;

  // Measuring from just before the edge keeps a slow drift on the way there out of its height.
  const int foot = std::max(edge - edgeWidth, 0);
  const auto change = [&](int at) { return colorDifference(colors[at], colors[foot]); };
  const float height = std::max(change(edge), change(edge + 1));
  if (height <= probing.contrast) return std::nullopt;
  int beyond = foot + 1;
  while (change(beyond) < height / 2) ++beyond;
  const float before = change(beyond - 1), after = change(beyond);
  // Changes of 0, 4, 16 and 20 have their half, 10, between steps 1 and 2, at 1 + (10 - 4) / 12 =
  // 1.5. The change before is below the half and the one after isn't, so they can't be equal.
  return beyond - 1 + (height / 2 - before) / (after - before);
}

// The sides must run clockwise as seen on the bitmap, where y points down, or `inward` would point
// out of the box.
SidePoints probeSide(const Bitmap& bitmap, DoublePoint from, DoublePoint to, const SideProbing& probing) {
  SidePoints side;
  const double length = vectorLength2(to - from);
  if (length <= 2 * cornerMargin) return side;
  const DoublePoint along = 1 / length * (to - from), inward{-along.y, along.x};
  const int steps = int(std::ceil(probing.outside + probing.inside));
  for (double place = cornerMargin; place <= length - cornerMargin; place += probeSpacing, ++side.probes) {
    const DoublePoint start = from + place * along - probing.outside * inward;
    if (const auto depth = halfWayCrossing(bitmap, start, inward, steps, probing))
      side.points.push_back(start + *depth * inward);
  }
  // A side of 100 pixels has 48 probes, at 3, 5 and so on up to 97; with a share of 0.3 it needs
  // 15 points. With fewer it loses them all, but its probes still count and lower the support.
  const double wanted = std::max(probing.smallestShare * side.probes, double(fewestPoints));
  if (double(side.points.size()) < wanted) side.points.clear();
  return side;
}

/// Each point is paired with the one half a side further on.
double fittedAngle(const std::array<SidePoints, 4>& sides, double angle) {
  // Taking the remainder of a quarter turn lets all sides vote on one angle: for a box at 0,
  // baselines of (40, 1) along the top and (1, -40) along the left both give 0.025.
  std::vector<double> turns;
  for (const auto& [points, probes] : sides) {
    const std::size_t half = points.size() / 2;
    for (std::size_t i = 0; i < half; ++i) {
      const DoublePoint baseline = points[i + half] - points[i];
      if (vectorLength2(baseline) >= shortestBaseline)
        turns.push_back(std::remainder(std::atan2(baseline.y, baseline.x) - angle, std::numbers::pi / 2));
    }
  }
  return angle + median(turns);
}

RefinedBox refineOnce(const Bitmap& bitmap, const TurnedBox& box, const SideProbing& probing) {
  // The left side runs from the last corner to the first.
  const Quad corners = box.corners();
  const auto startOf = [&](std::size_t side) { return corners[(side + 3) % 4]; };
  std::array<SidePoints, 4> found;
  for (std::size_t side = 0; side < 4; ++side)
    found[side] = probeSide(bitmap, startOf(side), corners[side], probing);

  TurnedBox fitted{box.centre(), fittedAngle(found, box.angle)};
  double probes = 0, onEdge = 0;
  for (std::size_t side = 0; side < 4; ++side) {
    const auto placeOf = [&](DoublePoint point) {
      const DoublePoint own = fitted.toOwnAxes(point);
      return side % 2 == 0 ? own.x : own.y;
    };
    std::vector<double> places;
    for (const DoublePoint point : found[side].points) places.push_back(placeOf(point));
    // A side without points keeps its old middle, as seen in the new axes.
    const double place = places.empty() ? placeOf(0.5 * (startOf(side) + corners[side])) : median(places);
    fitted.sides[side] = place;
    probes += found[side].probes;
    for (const double other : places) onEdge += std::abs(other - place) <= supportTolerance;
  }
  // If the medians have pushed opposite sides past each other, the box comes back unmoved, with a
  // support of 0.
  if (fitted.width() <= 0 || fitted.height() <= 0) return {box};
  return {fitted, onEdge / std::max(probes, 1.0)};
}

}  // namespace

std::optional<ProbedColor> colorBetweenPixels(const Bitmap& bitmap, DoublePoint place) {
  // The negated test turns away NaN as well.
  if (!(place.x >= 0 && place.y >= 0 && place.x < bitmap.width() && place.y < bitmap.height()))
    return std::nullopt;
  // Pixel centres lie at halves: an x of 3.25 becomes 2.75, a quarter of pixel 2 and three
  // quarters of pixel 3. In the outermost half pixel the border pixel stands in for its absent
  // neighbour.
  const double x = std::max(place.x - 0.5, 0.0), y = std::max(place.y - 0.5, 0.0);
  const int left = int(x), top = int(y);
  const auto across = float(x - left), down = float(y - top);
  const std::uint8_t* upper = bitmap.pixel(left, top);
  const std::uint8_t* lower = top + 1 < bitmap.height() ? upper + bitmap.rowBytes() : upper;
  const int next = left + 1 < bitmap.width() ? bitmap.bytesPerPixel() : 0;
  ProbedColor color;
  for (int channel = 0; channel < 3; ++channel) {
    const auto inRow = [&](const std::uint8_t* pixel) {
      return pixel[channel] + across * float(pixel[channel + next] - pixel[channel]);
    };
    color[channel] = (1 - down) * inRow(upper) + down * inRow(lower);
  }
  return color;
}

std::optional<float> lightnessBetweenPixels(const Bitmap& bitmap, DoublePoint place) {
  const auto color = colorBetweenPixels(bitmap, place);
  if (!color) return std::nullopt;
  return ((*color)[0] + (*color)[1] + (*color)[2]) / 3;
}

float colorDifference(const ProbedColor& a, const ProbedColor& b) {
  return std::max({std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2])});
}

RefinedBox refineSides(const Bitmap& bitmap, const TurnedBox& box, const SideProbing& probing) {
  // The second round reaches the ends of sides that began askew.
  return refineOnce(bitmap, refineOnce(bitmap, box, probing).box, probing);
}
