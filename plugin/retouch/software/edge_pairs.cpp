#include "retouch/software/edge_pairs.h"

#include <atomic>
#include <cstdlib>

#include "imaging/parallel_rows.h"

namespace {

/// The profile through one pixel, which is its place 0. With `sign` -1 it is upside down, so that a line
/// always begins with a rise.
struct Profile {
  ImageView<const std::int32_t> levels;
  Rect area;
  Point start, step;
  int sign;

  Point pixelAt(int place) const { return {start.x + place * step.x, start.y + place * step.y}; }

  /// Gives the rise from a place to the next; it is flat beyond the area.
  int rise(int place) const {
    const Point from = pixelAt(place), to = pixelAt(place + 1);
    if (!pointInRect(area, from) || !pointInRect(area, to)) return 0;
    return sign * (levels.row(to.y)[to.x] - levels.row(from.y)[from.x]);
  }
};

/// Marks the line whose first edge ends at place 0, if there is one.
void markLineBehindEdge(const Profile& profile, const EdgePairSearch& search, ImageView<DefectCode> map) {
  int second = 1;
  while (second <= search.maximumWidth && std::abs(profile.rise(second)) <= search.threshold) ++second;
  if (profile.rise(second) >= -search.threshold) return;

  int first = 0;
  for (int place = -1; profile.rise(place) > search.threshold; --place) {
    if (profile.rise(place) >= profile.rise(first)) first = place;
  }
  for (int place = second + 1; profile.rise(place) < -search.threshold; ++place) {
    if (profile.rise(place) < profile.rise(second)) second = place;
  }
  if (second - first > search.maximumWidth) return;
  for (int place = first + 1; place <= second; ++place) {
    const Point pixel = profile.pixelAt(place);
    // The pixel may lie in another thread's row.
    std::atomic_ref(map.row(pixel.y)[pixel.x]).store(DefectCode::defect, std::memory_order_relaxed);
  }
}

}  // namespace

void findEdgePairs(ImageView<const std::int32_t> levels, const Rect& area, const EdgePairSearch& search,
                   ImageView<DefectCode> map) {
  const Point step = search.step;
  const Rect starts = clipRectTo(area, offsetRect(area, -step.x, -step.y));
  parallelRows(std::max(rectHeight(starts), 0), [&](int index) {
    const int y = starts.top + index, threshold = search.threshold;
    const std::int32_t *from = levels.row(y).data(), *to = levels.row(y + step.y).data();
    for (int x = starts.left; x < starts.right; ++x) {
      const int rise = to[x + step.x] - from[x];
      if (std::abs(rise) <= threshold) continue;
      if (search.type == (rise > 0 ? DefectType::black : DefectType::white)) continue;
      markLineBehindEdge({levels, area, {x, y}, step, rise > 0 ? 1 : -1}, search, map);
    }
  });
}
