/*
 * Converts between the units of a record and the pixels of a grid, and cuts dabs to the area where
 * they may paint. Places count from the frame's corner and ways do not, so the two need different
 * conversions. Clipping a dab uses both: a place for its corner, and a way for the distance to its
 * source.
 */
#include "retouch/clone/clone_dab.h"

#include <cmath>

namespace {

/// Far outside any picture, and small enough to be added up.
constexpr double farthest = 1e8;

Point nearest(double x, double y) {
  const auto whole = [](double value) { return int(std::lround(std::clamp(value, -farthest, farthest))); };
  return {whole(x), whole(y)};
}

}  // namespace

CloneGrid::CloneGrid(const CloneRecord& record, DoublePoint origin, DoublePoint scale)
    : corner_{(record.frame.x - origin.x) * scale.x, (record.frame.y - origin.y) * scale.y},
      pixelsPerUnit_{scale.x / record.unitsPerInch, scale.y / record.unitsPerInch} {
  // Both corners are rounded from their exact places, not the width: 0.4 and a width of 10.2 give
  // 0 and 11.
  const Point first = nearest(corner_.x, corner_.y);
  const Point end =
      nearest(corner_.x + record.frame.width * scale.x, corner_.y + record.frame.height * scale.y);
  frame = {first.x, first.y, end.x, end.y};
}

Point CloneGrid::placeInPixels(Point units) const {
  return nearest(corner_.x + units.x * pixelsPerUnit_.x, corner_.y + units.y * pixelsPerUnit_.y);
}

Point CloneGrid::wayInPixels(Point units) const {
  return nearest(units.x * pixelsPerUnit_.x, units.y * pixelsPerUnit_.y);
}

Point CloneGrid::placeInUnits(DoublePoint pixels) const {
  return wayInUnits({pixels.x - corner_.x, pixels.y - corner_.y});
}

Point CloneGrid::wayInUnits(DoublePoint pixels) const {
  return nearest(pixels.x / pixelsPerUnit_.x, pixels.y / pixelsPerUnit_.y);
}

Point CloneGrid::brushInPixels(const CloneStroke& stroke) const {
  const Point size = wayInPixels({stroke.width, stroke.height});
  // A brush that shrinks below two pixels in a small preview would get an empty mask and vanish.
  return {std::max(size.x, smallestBrush), std::max(size.y, smallestBrush)};
}

std::optional<CloneDab> clipClonePair(const ClonePoint& point, Point brushSize, const CloneGrid& grid,
                                      const Rect& allowed) {
  const Point corner = grid.placeInPixels(point.target);
  // The way is rounded by itself: if it differed from dab to dab, they would blur one another.
  const Point way = grid.wayInPixels(
      nearest(double(point.source.x) - point.target.x, double(point.source.y) - point.target.y));
  const Rect brush{corner.x, corner.y, corner.x + brushSize.x, corner.y + brushSize.y};
  // A pixel stays only if it and the one it copies are allowed, hence the second limit, moved back
  // by the way. With 200 by 100 pixels allowed, a 20 by 10 brush at -5, -5 and a way of 55, 55
  // leave 0, 0 to 15, 5.
  const Rect target = clipRectTo(clipRectTo(brush, allowed), offsetRect(allowed, -way.x, -way.y));
  if (rectWidth(target) <= 0 || rectHeight(target) <= 0) return {};
  // The corner stays that of the uncut brush, since the mask is read relative to it.
  return CloneDab{target, corner, way};
}
