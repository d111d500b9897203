/*
 * Answers nearest-point queries by halving the points across the longest side of their box until
 * at most 16 are left in a leaf. `split` reorders the points in place and stores one box per
 * branch. `search` finds the same halves again from the number of points alone, so both must
 * divide alike. It enters the half with the nearer box first, and skips a half whose box is no
 * closer than the best point so far.
 */
#include "qtdialogs/profiling/interpolator/nearest_point.h"

#include <algorithm>
#include <limits>

#include "imaging/numbers/vector3.h"

namespace {

constexpr std::size_t pointsInLeaf = 16;

// Gives zero for a point inside the box, as both differences are negative there.
double squaredDistanceToBox(const GridBox<3>& box, const Vector3& point) {
  Vector3 gap;
  for (std::size_t i = 0; i < 3; ++i)
    gap[i] = std::max(std::max(box.low[i] - point[i], point[i] - box.high[i]), 0.0);
  return vec3NormSquared(gap);
}

}  // namespace

struct NearestPointSearch::Found {
  Vector3 point;
  double squaredDistance = std::numeric_limits<double>::infinity();
};

NearestPointSearch::NearestPointSearch(std::vector<Vector3> points) : points_(std::move(points)) {
  split(1, points_);
}

Vector3 NearestPointSearch::nearestTo(const Vector3& target) const {
  // The distance starts at infinity, so the first finite one replaces this point. For a target
  // that isn't finite, it stays the answer.
  Found found{points_.front()};
  search(1, points_, target, found);
  return found.point;
}

void NearestPointSearch::split(std::size_t branch, std::span<Vector3> points) {
  auto box = GridBox<3>::around(points.front());
  for (const Vector3& point : points) box.include(point);
  if (boxes_.size() <= branch) boxes_.resize(branch + 1);
  boxes_[branch] = box;
  if (points.size() <= pointsInLeaf) return;

  const Vector3 sides = box.high - box.low;
  const auto axis = std::size_t(std::ranges::max_element(sides) - sides.begin());
  const std::size_t half = points.size() / 2;
  // Nothing before the middle is larger along the axis and nothing after it is smaller; the halves
  // themselves stay unsorted. Of 17 points, 8 go to the first half and 9 to the second.
  std::ranges::nth_element(points, points.begin() + std::ptrdiff_t(half), {},
                           [axis](const Vector3& point) { return point[axis]; });
  split(2 * branch, points.first(half));
  split(2 * branch + 1, points.subspan(half));
}

void NearestPointSearch::search(std::size_t branch, std::span<const Vector3> points, const Vector3& target,
                                Found& found) const {
  if (points.size() <= pointsInLeaf) {
    for (const Vector3& point : points) {
      const double distance = vec3DistanceSquared(point, target);
      if (distance < found.squaredDistance) found = {point, distance};
    }
    return;
  }
  const std::array halves{points.first(points.size() / 2), points.subspan(points.size() / 2)};
  const std::array gaps{squaredDistanceToBox(boxes_[2 * branch], target),
                        squaredDistanceToBox(boxes_[2 * branch + 1], target)};
  const std::size_t nearer = gaps[1] < gaps[0] ? 1 : 0;
  for (const std::size_t half : {nearer, 1 - nearer}) {
    if (gaps[half] < found.squaredDistance) search(2 * branch + half, halves[half], target, found);
  }
}
