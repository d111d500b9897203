#include "mainwindow/frames/frame_edits.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double eighthTurn = std::numbers::pi / 4;

double limitedStep(double step, double start, double size, double lowest, double room) {
  return std::clamp(step, std::min(0.0, lowest - start), std::max(0.0, lowest + room - start - size));
}

/// The shape with other sides, grown towards `direction` from the opposite corner or side.
FrameShape withSides(const FrameShape& shape, Point direction, DoublePoint sides) {
  const DoublePoint shift{direction.x * (sides.x - shape.rect.width) / 2,
                          direction.y * (sides.y - shape.rect.height) / 2};
  const DoublePoint centre = shape.fromOwnAxes(shape.centre() + shift);
  return {{centre.x - sides.x / 2, centre.y - sides.y / 2, sides.x, sides.y}, shape.angle};
}

/// The sides nearest to `wanted`, on the way from `fitting`, with which the shape stays inside.
DoublePoint sidesThatFit(const FrameShape& shape, Point direction, DoublePoint fitting, DoublePoint wanted,
                         const DoubleRect& bounds) {
  const auto fits = [&](DoublePoint sides) {
    return isShapeInside(withSides(shape, direction, sides), bounds);
  };
  if (fits(wanted)) return wanted;
  for (int halving = 0; halving < 48; ++halving) {
    const DoublePoint middle = 0.5 * (fitting + wanted);
    (fits(middle) ? fitting : wanted) = middle;
  }
  return fitting;
}

/// Tells by how much a frame with a locked output grows.
double lockedGrowth(const FrameSettings& frame, DoublePoint sides, DoublePoint wanted, Point direction,
                    const ResizeLimits& limits) {
  const double across = wanted.x / sides.x, down = wanted.y / sides.y;
  double growth = direction.x == 0 ? down : direction.y == 0 ? across : std::max(across, down);
  const double least = std::max(limits.smallestSides.x / sides.x, limits.smallestSides.y / sides.y);
  growth = std::max(growth, std::min(1.0, least));
  const double scale = limits.locks.width ? frame.scaleX : frame.scaleY;
  return std::clamp(growth, std::min(1.0, scale / limits.locks.largestScale),
                    std::max(1.0, scale / limits.locks.smallestScale));
}

}  // namespace

FrameShape shapeOf(const FrameSettings& frame) {
  if (frame.rotationAngle == 0) return {frame.scanRect()};
  const FrameShape own{frame.frameRect, frame.rotationAngle};
  return own.movedBy(FrameShape{frame.scanRect()}.centre() - own.centre());
}

FrameSettings withShape(FrameSettings frame, const FrameShape& shape) {
  frame.frameRect = shape.rect;
  frame.rotationAngle = float(shape.angle);
  frame.rotationBox = rotatedBoundingBox(shape);
  // Rounding errors must not reach out of the picture.
  frame.rotationBox.x = std::max(frame.rotationBox.x, 0.0);
  frame.rotationBox.y = std::max(frame.rotationBox.y, 0.0);
  frame.setScanRect(frame.rotationBox);
  if (shape.angle == 0) frame.setUprightRect(frame.rotationBox);
  return frame;
}

FrameSettings movedFrame(const FrameSettings& frame, DoublePoint step, const DoubleRect& bounds) {
  const DoubleRect box = frame.scanRect();
  return withShape(frame,
                   shapeOf(frame).movedBy({limitedStep(step.x, box.x, box.width, bounds.x, bounds.width),
                                           limitedStep(step.y, box.y, box.height, bounds.y, bounds.height)}));
}

FrameSettings resizedFrame(const FrameSettings& frame, DragHandle handle, DoublePoint step,
                           const ResizeLimits& limits) {
  const FrameShape shape = shapeOf(frame);
  const Point direction = handleDirection(handle);
  const DoublePoint ownStep = rotatePointAbout(step, shape.angle, {});
  const DoublePoint sides{shape.rect.width, shape.rect.height};
  const DoublePoint wanted{
      std::max(sides.x + direction.x * ownStep.x, std::min(sides.x, limits.smallestSides.x)),
      std::max(sides.y + direction.y * ownStep.y, std::min(sides.y, limits.smallestSides.y))};
  const auto fitted = [&](DoublePoint from, DoublePoint to) {
    return sidesThatFit(shape, direction, from, to, limits.bounds);
  };

  const SizeLocks& locks = limits.locks;
  if (!locks.width && !locks.height) {
    // Where one side meets the edge, the other still follows the pointer.
    DoublePoint reached = fitted(sides, wanted);
    reached = fitted(reached, {wanted.x, reached.y});
    reached = fitted(reached, {reached.x, wanted.y});
    return withShape(frame, withSides(shape, direction, reached));
  }
  const DoublePoint reached = fitted(sides, lockedGrowth(frame, sides, wanted, direction, limits) * sides);
  FrameSettings resized = withShape(frame, withSides(shape, direction, reached));
  if (locks.width || locks.equalScales) resized.scaleX = float(frame.scaleX * sides.x / reached.x);
  if (locks.height || locks.equalScales) resized.scaleY = float(frame.scaleY * sides.y / reached.y);
  return resized;
}

std::optional<FrameSettings> turnedFrame(const FrameSettings& frame, DoublePoint from, DoublePoint to,
                                         bool snaps, const DoubleRect& bounds) {
  FrameShape shape = shapeOf(frame);
  const auto angleOf = [centre = shape.centre()](DoublePoint point) {
    return std::atan2(centre.y - point.y, point.x - centre.x);
  };
  shape.angle += angleOf(to) - angleOf(from);
  if (snaps) shape.angle = std::round(shape.angle / eighthTurn) * eighthTurn;
  if (!isShapeInside(shape, bounds)) return {};
  return withShape(frame, normalizeFrameAngle(shape));
}

FrameSettings asCopy(FrameSettings frame) {
  frame.hasName = 0;
  frame.chosenNumber = 0;
  frame.cloneRecordId = frame.cloneStrokesActive = 0;
  frame.iptcRecordId = 0;
  return frame;
}

FrameSettings duplicatedFrame(const FrameSettings& frame, DoublePoint step, const DoubleRect& bounds) {
  const FrameShape shape = shapeOf(frame);
  const DoublePoint centre = shape.centre();
  const FrameShape moved = shape.movedBy({limitedStep(step.x, centre.x, 0, bounds.x, bounds.width),
                                          limitedStep(step.y, centre.y, 0, bounds.y, bounds.height)});
  const FrameShape fitted = constrainRotatedFrame(moved, bounds);
  return asCopy(isShapeInside(fitted, bounds) ? withShape(frame, fitted) : frame);
}
