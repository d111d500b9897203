#pragma once

#include <optional>

#include "imaging/geometry/preview_geometry.h"
#include "imaging/geometry/quad.h"

/// A rectangle that is turned about its centre, in any unit.
struct FrameShape {
  DoubleRect rect;
  double angle = 0;  ///< radians, counter-clockwise

  DoublePoint centre() const { return {rect.x + rect.width / 2, rect.y + rect.height / 2}; }
  Quad corners() const;
  /// Where a point lies when it is turned back with the frame, and the other way.
  DoublePoint toOwnAxes(DoublePoint point) const { return rotatePointAbout(point, angle, centre()); }
  DoublePoint fromOwnAxes(DoublePoint point) const { return rotatePointAbout(point, -angle, centre()); }
  FrameShape movedBy(DoublePoint step) const {
    return {{rect.x + step.x, rect.y + step.y, rect.width, rect.height}, angle};
  }

  bool operator==(const FrameShape&) const = default;
};

DoubleRect rotatedBoundingBox(const FrameShape& shape);
/// Rounding errors at the edges don't count.
bool isShapeInside(const FrameShape& shape, const DoubleRect& bounds);

/// With a border of `reach` around it.
bool pointInRotatedFrame(const FrameShape& shape, DoublePoint point, double reach = 0);
/// The corner or side within `reach` of a point. With `wideCorners` a corner takes half of each of its sides.
std::optional<DragHandle> hitTestRotatedFrameEdges(const FrameShape& shape, DoublePoint point, double reach,
                                                   bool wideCorners = false);
/// The way from the centre to a handle: -1, 0 or 1 along each of the frame's own axes.
Point handleDirection(DragHandle handle);

/// The same outline, turned by at most an eighth of a turn.
FrameShape normalizeFrameAngle(FrameShape shape);
/// Shrinks a frame into the bounds, from the corner inside them that leaves it largest. It stays as it is
/// when it fits, and when it has no corner inside.
FrameShape constrainRotatedFrame(const FrameShape& shape, const DoubleRect& bounds);
