/*
 * Tests, hits and fits rectangles that are turned about their centre. Most questions are answered
 * by turning a point back into the frame's own axes, where the frame is upright and half its width
 * and height are the limits. Questions about the bounds use the turned corners instead. Fitting
 * tries each corner that lies inside the bounds, grows a rectangle from it and keeps the largest.
 */
#include "imaging/geometry/frame_shape.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr double tolerance = 1e-9;

/// Tells how far it is from a point inside the bounds to their edge, along a direction of length 1.
double rayLengthInBounds(DoublePoint from, DoublePoint direction, const DoubleRect& bounds) {
  const auto along = [](double position, double step, double low, double size) {
    // A direction parallel to this pair of edges never meets them; infinity leaves the choice to
    // the other pair.
    if (std::abs(step) < tolerance) return std::numeric_limits<double>::infinity();
    // A corner accepted within the tolerance may lie just outside, and its negative distance
    // becomes 0.
    return std::max(0.0, ((step > 0 ? low + size : low) - position) / step);
  };
  return std::min(along(from.x, direction.x, bounds.x, bounds.width),
                  along(from.y, direction.y, bounds.y, bounds.height));
}

/// The larger of the two rectangles that grow from a corner as far as they can: first along one side, then
/// along the other.
FrameShape fitRotatedRectAtCorner(const FrameShape& shape, DoublePoint corner, const DoubleRect& bounds) {
  // The signs of this vector tell which way the frame extends from the corner. They are taken in
  // its own axes and then turned into the directions of its two sides.
  const DoublePoint inwards = shape.centre() - shape.toOwnAxes(corner);
  const DoublePoint across = rotatePointAbout({std::copysign(1.0, inwards.x), 0}, -shape.angle, {});
  const DoublePoint down = rotatePointAbout({0, std::copysign(1.0, inwards.y)}, -shape.angle, {});
  // A side may grow only as far as both its start and the parallel start at the far end of `side`
  // stay in the bounds. An empty `side` makes both rays the same.
  const auto reach = [&](DoublePoint direction, double most, DoublePoint side) {
    return std::min({most, rayLengthInBounds(corner, direction, bounds),
                     rayLengthInBounds(corner + side, direction, bounds)});
  };
  double width = reach(across, shape.rect.width, {});
  double height = reach(down, shape.rect.height, width * across);
  const double otherHeight = reach(down, shape.rect.height, {});
  const double otherWidth = reach(across, shape.rect.width, otherHeight * down);
  if (otherWidth * otherHeight >= width * height) width = otherWidth, height = otherHeight;

  // The given corner stays in place, so the centre moves when the sides shrink.
  const DoublePoint centre = corner + (width / 2) * across + (height / 2) * down;
  return {{centre.x - width / 2, centre.y - height / 2, width, height}, shape.angle};
}

}  // namespace

Quad FrameShape::corners() const {
  return rotateQuadAbout(quadFromRect(rect), -angle, centre());
}

DoubleRect rotatedBoundingBox(const FrameShape& shape) {
  return shape.angle == 0 ? shape.rect : quadBoundsRect(shape.corners());
}

bool isShapeInside(const FrameShape& shape, const DoubleRect& bounds) {
  // The bounds are upright, so the frame lies inside exactly when its bounding box does. The
  // negative margin widens them by the tolerance.
  return rectDoubleInside(rotatedBoundingBox(shape), shrinkRectDouble(bounds, -tolerance, -tolerance));
}

bool pointInRotatedFrame(const FrameShape& shape, DoublePoint point, double reach) {
  const DoublePoint offset = shape.toOwnAxes(point) - shape.centre();
  return std::abs(offset.x) <= shape.rect.width / 2 + reach &&
         std::abs(offset.y) <= shape.rect.height / 2 + reach;
}

std::optional<DragHandle> hitTestRotatedFrameEdges(const FrameShape& shape, DoublePoint point, double reach,
                                                   bool wideCorners) {
  using enum DragHandle;
  if (!pointInRotatedFrame(shape, point, reach)) return {};
  const DoublePoint offset = shape.toOwnAxes(point) - shape.centre();
  // With a width of 100 and a reach of 5, offsets from 45 to 55 count as the side; the test above
  // has ruled out those beyond.
  const bool atSide = std::abs(offset.x) >= shape.rect.width / 2 - reach;
  const bool atEnd = std::abs(offset.y) >= shape.rect.height / 2 - reach;
  const bool isLeft = offset.x < 0, isTop = offset.y < 0;
  if (!atSide && !atEnd) return {};
  if (wideCorners || (atSide && atEnd)) {
    return isTop ? (isLeft ? topLeft : topRight) : (isLeft ? bottomLeft : bottomRight);
  }
  return atEnd ? (isTop ? top : bottom) : (isLeft ? left : right);
}

Point handleDirection(DragHandle handle) {
  // The handle's numeric value is the index, so this order must follow that of DragHandle.
  constexpr Point directions[] = {{0, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0},
                                  {1, 1}, {0, 1},   {-1, 1}, {-1, 0}};
  return directions[int(handle)];
}

FrameShape normalizeFrameAngle(FrameShape shape) {
  using std::numbers::pi;
  // Half a turn maps a rectangle onto itself, and a quarter turn does so with its sides exchanged.
  // An angle of 100 degrees thus becomes -80 and then 10, with width and height swapped about the
  // same centre.
  shape.angle = std::remainder(shape.angle, pi);
  if (std::abs(shape.angle) > pi / 4 + tolerance) {
    const DoublePoint centre = shape.centre();
    const auto [x, y, width, height] = shape.rect;
    shape = {{centre.x - height / 2, centre.y - width / 2, height, width},
             shape.angle - std::copysign(pi / 2, shape.angle)};
  }
  // An exact 0 lets rotatedBoundingBox return the rectangle without rounding.
  if (std::abs(shape.angle) < tolerance) shape.angle = 0;
  return shape;
}

FrameShape constrainRotatedFrame(const FrameShape& shape, const DoubleRect& bounds) {
  if (isShapeInside(shape, bounds)) return shape;
  FrameShape best = shape;
  double bestArea = 0;
  for (const DoublePoint corner : shape.corners()) {
    // A frame without size tests the corner alone, with the same tolerance as whole frames.
    if (!isShapeInside({{corner.x, corner.y, 0, 0}}, bounds)) continue;
    const FrameShape fitted = fitRotatedRectAtCorner(shape, corner, bounds);
    const double area = fitted.rect.width * fitted.rect.height;
    // A fit without area never replaces the shape, and among equal areas the first corner wins.
    if (area > bestArea) best = fitted, bestArea = area;
  }
  return best;
}
