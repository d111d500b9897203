#include "print/layout/handles.h"

#include <algorithm>
#include <cmath>

#include "print/layout/frame_geometry.h"

namespace {

bool keepsAspect(const LayoutElement& element, bool alt) {
  if (element.isCell && element.partner != 0) return true;
  return (element.isPicture() && !element.cropMode) != alt;
}

LayoutElement turnedTowards(LayoutElement element, DoublePoint place, bool inSteps) {
  const DoublePoint way = place - centerOf(element.frame);
  const double angle = normalizedAngle(std::atan2(way.y, way.x) / degreesToRadians(1));
  element.angle = inSteps ? normalizedAngle(std::floor((angle + 22.5) / 45) * 45) : angle;
  return element;
}

/// The largest sides that a frame around this centre can have on the sheet, along its own axes.
DoublePoint roomOnSheet(const LayoutElement& element, const Paper& paper) {
  const DoublePoint center = centerOf(element.frame);
  DoublePoint room{2 * std::min(center.x, paper.width - center.x),
                   2 * std::min(center.y, paper.height - center.y)};
  if (liesOnItsSide(element)) std::swap(room.x, room.y);
  return {std::max(room.x, element.frame.width), std::max(room.y, element.frame.height)};
}

/// The dragged frame in the axes of `start`, as if it were still turned about the old centre.
DoubleRect draggedFrame(const LayoutElement& start, DoublePoint direction, DoublePoint place, HandleKeys keys,
                        const Paper& paper) {
  const DoubleRect& frame = start.frame;
  const DoublePoint half{direction.x * frame.width / 2, direction.y * frame.height / 2};
  const DoublePoint anchor = keys.shift ? centerOf(frame) : centerOf(frame) - half;
  const DoublePoint way = (keys.shift ? 1 : 0.5) * (toFrameAxes(start, place) - anchor);
  // A factor is negative when the handle has crossed the side that stays.
  const DoublePoint factor{direction.x == 0 ? 1 : way.x / half.x, direction.y == 0 ? 1 : way.y / half.y};
  DoublePoint size{std::abs(factor.x), std::abs(factor.y)};
  const bool isLocked = keepsAspect(start, keys.alt);
  if (isLocked) size.x = size.y = std::abs(size.x - 1) > std::abs(size.y - 1) ? size.x : size.y;
  if (keys.shift) {
    const DoublePoint room = roomOnSheet(start, paper);
    size = {std::min(size.x, room.x / frame.width), std::min(size.y, room.y / frame.height)};
    if (isLocked) size.x = size.y = std::min(size.x, size.y);
  }
  const DoublePoint toCenter{half.x * std::copysign(size.x, factor.x),
                             half.y * std::copysign(size.y, factor.y)};
  return rectAround(keys.shift ? anchor : anchor + toCenter, frame.width * size.x, frame.height * size.y);
}

}  // namespace

DoublePoint handleDirection(FrameHandle handle) {
  using enum FrameHandle;
  const auto isOneOf = [&](FrameHandle a, FrameHandle b, FrameHandle c) {
    return handle == a || handle == b || handle == c ? 1.0 : 0.0;
  };
  return {isOneOf(topRight, right, bottomRight) - isOneOf(topLeft, left, bottomLeft),
          isOneOf(bottomLeft, bottom, bottomRight) - isOneOf(topLeft, top, topRight)};
}

FrameHandle hitTestHandles(const LayoutElement& element, DoublePoint place, double point) {
  using enum FrameHandle;
  const DoublePoint offset = toFrameAxes(element, place) - centerOf(element.frame);
  const DoublePoint half{element.frame.width / 2, element.frame.height / 2};
  const DoublePoint outside{std::abs(offset.x) - half.x, std::abs(offset.y) - half.y};
  // The handles of a small frame leave its middle free, so that it can still be moved.
  const auto isNear = [&](double beyond, double halfSide, double points) {
    return beyond <= points * point && -beyond <= std::min(points * point, halfSide / 2);
  };
  constexpr double cornerReach = 10, edgeReach = 5;
  if (isNear(outside.x, half.x, cornerReach) && isNear(outside.y, half.y, cornerReach)) {
    return offset.y < 0 ? (offset.x < 0 ? topLeft : topRight) : (offset.x < 0 ? bottomLeft : bottomRight);
  }
  if (outside.x <= 0 && isNear(outside.y, half.y, edgeReach)) return offset.y < 0 ? top : bottom;
  if (outside.y <= 0 && isNear(outside.x, half.x, edgeReach)) return offset.x < 0 ? left : right;
  if (outside.x <= 0 && outside.y <= 0) return body;
  const DoubleRect grip = rectAround({half.x + rotationHandleDistance * point, 0}, 2 * cornerReach * point,
                                     2 * cornerReach * point);
  return element.isSelected && holdsPoint(grip, offset) ? rotation : none;
}

ElementHit hitTestElement(const Layout& layout, DoublePoint place, double point) {
  ElementHit topmost;
  for (const LayoutElement& element : layout.page().elements) {
    const FrameHandle handle =
        layout.shows(element) ? hitTestHandles(element, place, point) : FrameHandle::none;
    const bool wins = handle == FrameHandle::rotation || topmost.handle != FrameHandle::rotation;
    if (handle != FrameHandle::none && wins) topmost = {element.id, handle};
  }
  return topmost;
}

ElementId hitTestCell(const Layout& layout, DoublePoint place) {
  if (!layout.showsTemplates) return 0;
  ElementId topmost = 0;
  for (const LayoutElement& element : layout.page().elements) {
    if (element.isPictureCell() && holdsPoint(element.frame, toFrameAxes(element, place)))
      topmost = element.id;
  }
  return topmost;
}

LayoutElement dragHandle(const LayoutElement& start, FrameHandle handle, DoublePoint place, HandleKeys keys,
                         const Paper& paper, double point) {
  if (handle == FrameHandle::rotation) return turnedTowards(start, place, keys.shift);
  LayoutElement element = start;
  const DoubleRect frame = draggedFrame(start, handleDirection(handle), place, keys, paper);
  if (start.isPicture() && !keepsAspect(start, keys.alt)) {
    element.frame = intersectRectDouble(frame, start.pictureRect);
  } else if (frame.width > 0 && frame.height > 0) {
    setFrame(element, frame);
  }
  const auto isTooShort = [&](double side, double before) {
    return side < smallestFrameSide || (side < 10 * point && side < before);
  };
  if (isTooShort(element.frame.width, start.frame.width) ||
      isTooShort(element.frame.height, start.frame.height)) {
    return start;
  }
  const DoublePoint center = centerOf(element.frame);
  offsetBy(element, turnPoint(center, start.angle, centerOf(start.frame)) - center);
  return element;
}

LayoutElement dragImageInFrame(const LayoutElement& start, DoublePoint way) {
  LayoutElement element = start;
  element.pictureRect = coverFrame(movedBy(start.pictureRect, turnPoint(way, -start.angle)), start.frame);
  return element;
}
