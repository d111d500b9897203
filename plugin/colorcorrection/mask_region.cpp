/*
 * Gives each pixel of a region a weight that rises from its edges inwards over the feather's
 * width. The constructor prepares the region as row runs and as column runs, and a table of
 * weights by distance. `weightsFrom` then fills part of one row: column runs set the weight by the
 * distance to the upper and lower edge, and row runs lower it near the left and right ones.
 */
#include "colorcorrection/mask_region.h"

#include <algorithm>
#include <cmath>

namespace {

Rect withAxesSwapped(const Rect& rect) {
  return {rect.top, rect.left, rect.bottom, rect.right};
}

/// The region's pixels in rectangles that reach over the whole length of every column run.
std::vector<Rect> columnRuns(const Region& region) {
  // A region joins the neighbours in a row, so with its axes swapped it joins those in a column.
  std::vector<Rect> rects = region.rects();
  std::ranges::transform(rects, rects.begin(), withAxesSwapped);
  rects = Region(rects).rects();
  std::ranges::transform(rects, rects.begin(), withAxesSwapped);
  return rects;
}

}  // namespace

MaskRegion::MaskRegion(const Region& region, int feather)
    : bounds_(region.bounds()),
      rowRuns_(region.rects()),
      columnRuns_(columnRuns(region)),
      levels_(std::size_t(std::max(feather, 1)) + 1) {
  // A feather of 4 gives 0, 63, 127, 191 and 255. Without a feather the table is 0 and 255, a hard
  // edge.
  const std::size_t steps = levels_.size() - 1;
  for (std::size_t i = 0; i <= steps; ++i) levels_[i] = std::uint8_t(255 * i / steps);
}

void MaskRegion::weightsFrom(Point first, std::span<std::uint8_t> weights) const {
  std::ranges::fill(weights, std::uint8_t(0));
  const int end = first.x + int(weights.size()), y = first.y, steps = int(levels_.size()) - 1;
  for (const Rect& run : columnRuns_) {
    if (y < run.top || y >= run.bottom) continue;
    const int left = std::max(run.left, first.x), right = std::min(run.right, end);
    // A pixel at the edge has distance 1, not 0, so it keeps some weight.
    const int distance = std::min({y - run.top + 1, run.bottom - y, steps});
    if (left < right) std::fill_n(&weights[left - first.x], right - left, levels_[distance]);
  }

  const auto limit = [&](int x, int distance) {
    if (x >= first.x && x < end) weights[x - first.x] = std::min(weights[x - first.x], levels_[distance]);
  };
  const auto isAbove = [&](const Rect& run) { return run.bottom <= y; };
  // The search relies on the runs being sorted from top to bottom.
  for (auto run = std::ranges::partition_point(rowRuns_, isAbove); run != rowRuns_.end() && run->top <= y;
       ++run) {
    // In a run narrower than the feather both ends reach each pixel and the smaller distance wins:
    // three pixels get 1, 2, 1.
    for (int distance = 1; distance < std::min(steps, rectWidth(*run) + 1); ++distance) {
      limit(run->left + distance - 1, distance);
      limit(run->right - distance, distance);
    }
  }
}

int maskFeather(int frameWidth, double softness, double previewScale) {
  const double width = std::trunc(frameWidth * softness / previewScale);
  // The test of `width` also turns away NaN, and the limit comes before the conversion to int,
  // which couldn't hold a huge value.
  return width > 0 && previewScale > 0 ? int(std::min(width, 32767.0)) : 0;
}
