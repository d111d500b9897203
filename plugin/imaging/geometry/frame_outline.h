#pragma once

#include <algorithm>
#include <optional>

#include "imaging/geometry/quad.h"
#include "platform/geometry.h"

/// Neighbouring pixels of one row; `last` is exclusive.
struct RowSpan {
  int first = 0, last = 0;
  bool operator==(const RowSpan&) const = default;
};

/// The outline of a frame that is turned by a free angle, in pixels.
class FrameOutline {
 public:
  /// `angle` in radians turns the frame about its centre, counter-clockwise on the screen.
  FrameOutline(const DoubleRect& frame, double angle);

  /// The whole pixels of a row between the outline's edges; nothing when the row doesn't cross it.
  std::optional<RowSpan> rotatedRectBounds(int row) const;

 private:
  Quad corners_;
};

/// The part of a row of `rect` that lies inside `outline`, which may be missing.
inline RowSpan spanInside(const Rect& rect, int row, const FrameOutline* outline) {
  if (outline == nullptr) return {rect.left, std::max(rect.left, rect.right)};
  const auto span = outline->rotatedRectBounds(row);
  if (!span) return {rect.left, rect.left};
  const int first = std::max(rect.left, span->first);
  return {first, std::max(first, std::min(rect.right, span->last))};
}
