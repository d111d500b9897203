#pragma once

#include "imaging/geometry/orientation.h"

/// Where a pixel of the picture is displayed.
inline Point orientPoint(Point point, const Rect& bounds, const OrientationEntry& steps) {
  const Rect pixel = orientRect({point.x, point.y, point.x + 1, point.y + 1}, bounds, steps);
  return {pixel.left, pixel.top};
}
