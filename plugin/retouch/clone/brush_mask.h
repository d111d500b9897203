#pragma once

#include <cstdint>

#include "imaging/geometry/orientation.h"
#include "imaging/image.h"
#include "retouch/clone/clone_record.h"

inline constexpr int brushShapeCount = 15;
inline constexpr int smallestBrush = 2;

/// A weight from 0 to 255 for each pixel.
using BrushMask = Image<std::uint8_t>;

/// The result is empty for a shape that doesn't exist, and for sides below `smallestBrush`.
BrushMask buildBrushMask(int width, int height, const BrushTip& tip);

/// The shape that looks like `seenShape` once the picture is mirrored and turned.
int unorientBrushShape(int seenShape, const OrientationEntry& steps);
