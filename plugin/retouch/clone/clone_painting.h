#pragma once

#include <cstdint>
#include <vector>

#include "imaging/image_view.h"
#include "platform/geometry.h"

// What the brush decides while the user paints. All in pixels.

/// The dabs of a drag, beginning with `last`; none until the brush has moved by more than a fifth of its
/// size.
std::vector<Point> dabsAlongDrag(Point last, Point now, Point brushSize);

/// The corner, near that of `source`, of the rectangle whose rim looks most like that of `target`. `picture`
/// is line-planar red, green, blue. The source stays when the brush is too large or nothing fits into
/// `allowed`.
Point findBestTexture(ImageView<const std::uint8_t> picture, const Rect& allowed, const Rect& target,
                      Point source);
