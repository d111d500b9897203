/*
 * Converts between pixels and the axes of a turned box, and fits boxes around points. Distances
 * along an axis are dot products with its unit vector. Boxes from boxAround have their origin at
 * pixel 0, so sides can be compared only between boxes that share origin and angle.
 */
#include "autodetect/finder/turned_box.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <vector>

namespace {

// Walks the sorted points forwards for one side of the hull and backwards for the other. The first
// point is repeated at the end, so neighbouring entries give every edge.
std::vector<DoublePoint> convexHull(std::span<const DoublePoint> sorted) {
  std::vector<DoublePoint> hull;
  const auto addChain = [&](auto first, auto last) {
    // Keeps the second chain from removing points of the first.
    const std::size_t start = hull.size();
    for (; first != last; ++first) {
      while (hull.size() >= start + 2) {
        const DoublePoint edge = hull.back() - hull[hull.size() - 2], next = *first - hull.back();
        // Only a real turn in the one direction keeps the last point. For (0,0), (1,0), (2,0) the
        // product is 0 and the middle point goes.
        if (edge.x * next.y - edge.y * next.x > 0) break;
        hull.pop_back();
      }
      hull.push_back(*first);
    }
  };
  addChain(sorted.begin(), sorted.end());
  addChain(sorted.rbegin(), sorted.rend());
  return hull;
}

// Touching at the left or right side leaves a shared width of 0 and counts as beyond.
bool liesBeyondASide(const TurnedBox& box, const TurnedBox& other) {
  const auto [left, top, right, bottom] = box.sides;
  Quad corners = other.corners();
  for (DoublePoint& corner : corners) corner = box.toOwnAxes(corner);
  const DoubleRect shared =
      intersectRectDouble(quadBoundsRect(corners), {left, top, right - left, bottom - top});
  return shared.width <= 0;
}

}  // namespace

DoublePoint TurnedBox::toOwnAxes(DoublePoint pixel) const {
  return {dot(pixel - origin, axisX()), dot(pixel - origin, axisY())};
}

DoublePoint TurnedBox::centre() const {
  return toPixels({(sides[left] + sides[right]) / 2, (sides[top] + sides[bottom]) / 2});
}

Quad TurnedBox::corners() const {
  return {toPixels({sides[left], sides[top]}), toPixels({sides[right], sides[top]}),
          toPixels({sides[right], sides[bottom]}), toPixels({sides[left], sides[bottom]})};
}

bool TurnedBox::contains(DoublePoint pixel) const {
  const auto [x, y] = toOwnAxes(pixel);
  return x >= sides[left] && x <= sides[right] && y >= sides[top] && y <= sides[bottom];
}

// More than half the width makes the sides change places: 10 wide and inset by 6 gives a width of
// -2.
TurnedBox TurnedBox::inset(double distance) const {
  return {origin,
          angle,
          {sides[left] + distance, sides[top] + distance, sides[right] - distance, sides[bottom] - distance}};
}

// Measures the corners again at the reduced angle, so a side may get another name and the origin
// moves to pixel 0.
TurnedBox TurnedBox::levelled() const {
  return boxAround(corners(), std::remainder(angle, std::numbers::pi / 2));
}

TurnedBox TurnedBox::scaled(double factor) const {
  TurnedBox box{factor * origin, angle, sides};
  for (double& side : box.sides) side *= factor;
  return box;
}

TurnedBox boxAround(std::span<const DoublePoint> points, double angle) {
  constexpr double far = std::numeric_limits<double>::max();
  // Starts inside out, so the first point sets all four sides. Without points it stays so and
  // contains nothing.
  TurnedBox box{.angle = angle, .sides = {far, far, -far, -far}};
  const DoublePoint axisX = box.axisX(), axisY = box.axisY();
  auto& [left, top, right, bottom] = box.sides;
  for (const DoublePoint point : points) {
    const double x = dot(point, axisX), y = dot(point, axisY);
    left = std::min(left, x), right = std::max(right, x);
    top = std::min(top, y), bottom = std::max(bottom, y);
  }
  return box;
}

TurnedBox smallestBoxAround(std::span<const DoublePoint> points) {
  const std::vector<DoublePoint> hull = convexHull(points);
  TurnedBox best = boxAround(hull, 0);
  // The smallest rectangle has a side along an edge of the hull, so trying the direction of each
  // edge is enough.
  for (std::size_t i = 1; i < hull.size(); ++i) {
    const DoublePoint edge = hull[i] - hull[i - 1];
    const TurnedBox box = boxAround(hull, std::remainder(std::atan2(edge.y, edge.x), std::numbers::pi / 2));
    if (box.area() < best.area()) best = box;
  }
  return best;
}

// Both directions are needed: beside a corner of `a`, the bounds of a turned `b` can reach into
// `a` although a side of `b` separates them.
bool boxesOverlap(const TurnedBox& a, const TurnedBox& b) {
  return !liesBeyondASide(a, b) && !liesBeyondASide(b, a);
}
