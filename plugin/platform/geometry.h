#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

/// Pixel position.
struct Point {
  std::int32_t x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

/// Pixel rectangle; right and bottom are exclusive.
struct Rect {
  std::int32_t left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const Rect&) const = default;
};

/// Position in the 16-bit coordinates that records and the host use.
struct ShortPoint {
  std::int16_t v = 0, h = 0;
  bool operator==(const ShortPoint&) const = default;
};

/// Rectangle in the 16-bit coordinates that records and the host use; right and bottom are exclusive.
struct ShortRect {
  std::int16_t top = 0, left = 0, bottom = 0, right = 0;
  bool operator==(const ShortRect&) const = default;
};

struct DoublePoint {
  double x = 0, y = 0;
  bool operator==(const DoublePoint&) const = default;
};

/// Rectangle in image units, mostly inches.
struct DoubleRect {
  double x = 0, y = 0, width = 0, height = 0;
  bool operator==(const DoubleRect&) const = default;
};

// No operation tidies up an empty rectangle: its width or height is simply 0 or negative.

constexpr int rectWidth(const Rect& rect) {
  return rect.right - rect.left;
}
constexpr int rectHeight(const Rect& rect) {
  return rect.bottom - rect.top;
}
constexpr int shortRectWidth(const ShortRect& rect) {
  return rect.right - rect.left;
}
constexpr int shortRectHeight(const ShortRect& rect) {
  return rect.bottom - rect.top;
}

/// The nearest value that 16 bits hold.
constexpr std::int16_t toShort(std::int64_t value) {
  using Limits = std::numeric_limits<std::int16_t>;
  return static_cast<std::int16_t>(std::clamp<std::int64_t>(value, Limits::min(), Limits::max()));
}

constexpr ShortRect rectToShortRect(const Rect& rect) {
  return {toShort(rect.top), toShort(rect.left), toShort(rect.bottom), toShort(rect.right)};
}

constexpr Rect offsetRect(const Rect& rect, int dx, int dy) {
  return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

/// Moves every side inwards; negative amounts make the rectangle larger.
constexpr Rect insetRect(const Rect& rect, int dx, int dy) {
  return {rect.left + dx, rect.top + dy, rect.right - dx, rect.bottom - dy};
}

constexpr bool pointInRect(const Rect& rect, Point point) {
  return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

/// Tells whether `inner` lies in `outer`; edges may coincide.
constexpr bool rectInsideRect(const Rect& inner, const Rect& outer) {
  return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
         inner.bottom <= outer.bottom;
}

/// The part of `rect` inside `bounds`; of negative width or height when there is none.
constexpr Rect clipRectTo(const Rect& rect, const Rect& bounds) {
  return {std::max(rect.left, bounds.left), std::max(rect.top, bounds.top),
          std::min(rect.right, bounds.right), std::min(rect.bottom, bounds.bottom)};
}

constexpr Point rectCenter(const Rect& rect) {
  return {rect.left + rectWidth(rect) / 2, rect.top + rectHeight(rect) / 2};
}

/// The nearest position in the rectangle; its left and top edge when it is empty.
constexpr Point pinPointInRect(Point point, const Rect& rect) {
  return {std::max(std::min(point.x, rect.right - 1), rect.left),
          std::max(std::min(point.y, rect.bottom - 1), rect.top)};
}

/// Moves `rect` into `bounds`; one that is too large keeps its left and top inside.
constexpr Rect moveRectInside(const Rect& rect, const Rect& bounds) {
  const int left = std::max(rect.left - std::max(rect.right - bounds.right, 0), bounds.left);
  const int top = std::max(rect.top - std::max(rect.bottom - bounds.bottom, 0), bounds.top);
  return offsetRect(rect, left - rect.left, top - rect.top);
}

/// Takes a fraction of the width and of the height away, half of it on each side.
constexpr DoubleRect shrinkRectDouble(const DoubleRect& rect, double horizontal, double vertical) {
  return {rect.x + horizontal * rect.width / 2, rect.y + vertical * rect.height / 2,
          rect.width - horizontal * rect.width, rect.height - vertical * rect.height};
}

/// Tells whether `inner` lies in `outer`; edges may coincide.
constexpr bool rectDoubleInside(const DoubleRect& inner, const DoubleRect& outer) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.width <= outer.x + outer.width &&
         inner.y + inner.height <= outer.y + outer.height;
}

/// All zero when the rectangles don't overlap; touching is not enough.
constexpr DoubleRect intersectRectDouble(const DoubleRect& a, const DoubleRect& b) {
  const double x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  const double width = std::min(a.x + a.width, b.x + b.width) - x;
  const double height = std::min(a.y + a.height, b.y + b.height) - y;
  if (width <= 0 || height <= 0) return {};
  return {x, y, width, height};
}
