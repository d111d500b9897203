/*
 * Finds which pixels of a row lie inside a turned frame, by turning its corners once and then
 * cutting the four edges with the line through the row's pixel centres.
 */
#include "imaging/geometry/frame_outline.h"

#include <cmath>

FrameOutline::FrameOutline(const DoubleRect& frame, double angle)
    : corners_(rotateQuadAbout(quadFromRect(frame), -angle,
                               {frame.x + frame.width / 2, frame.y + frame.height / 2})) {}

std::optional<RowSpan> FrameOutline::rotatedRectBounds(int row) const {
  const double y = row + 0.5;
  std::optional<DoublePoint> edges;  // x of the left and of the right edge
  for (std::size_t i = 0; i < 4; ++i) {
    const DoublePoint a = corners_[i], b = corners_[(i + 1) % 4];
    // Counting a corner on the line for one side only skips level edges, which would divide by
    // zero below.
    if ((a.y <= y) == (b.y <= y)) continue;
    const double x = a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y);
    edges = edges ? DoublePoint{std::min(edges->x, x), std::max(edges->y, x)} : DoublePoint{x, x};
  }
  if (!edges) return std::nullopt;
  // Rounding goes inwards: edges at 2.3 and 7.8 give 3 to 7. A narrow outline can make `last`
  // smaller than `first`, which spanInside evens out.
  return RowSpan{int(std::ceil(edges->x)), int(std::floor(edges->y))};
}
