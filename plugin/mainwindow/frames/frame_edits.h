#pragma once

#include "imaging/geometry/frame_shape.h"
#include "mainwindow/size_locks.h"
#include "settings/frames/frame_list.h"

// What gestures make of a frame. Lengths are inches of the picture, as it lies in the file.

FrameShape shapeOf(const FrameSettings& frame);
FrameSettings withShape(FrameSettings frame, const FrameShape& shape);

/// Moves it as far as the bounds let it go. A frame that stands out of them already doesn't go further out.
FrameSettings movedFrame(const FrameSettings& frame, DoublePoint step, const DoubleRect& bounds);

struct ResizeLimits {
  DoubleRect bounds;
  DoublePoint smallestSides{};
  SizeLocks locks{};
};
/// Moves a corner or a side by `step`; the opposite one stays. With a locked output size the frame keeps its
/// proportions, and its scale makes up for the change.
FrameSettings resizedFrame(const FrameSettings& frame, DragHandle handle, DoublePoint step,
                           const ResizeLimits& limits);

/// Turned as a hand does that goes from one point to another about its centre, in eighths of a turn with
/// `snaps`. It gives nothing when it would leave the bounds.
std::optional<FrameSettings> turnedFrame(const FrameSettings& frame, DoublePoint from, DoublePoint to,
                                         bool snaps, const DoubleRect& bounds);

/// A copy for another place has no name, number or caption, which belong to what lies there, nor the clone
/// strokes, which fit only where they were painted.
FrameSettings asCopy(FrameSettings frame);
/// Such a copy, moved by `step` as far as its centre stays in the bounds, and cut to fit them.
FrameSettings duplicatedFrame(const FrameSettings& frame, DoublePoint step, const DoubleRect& bounds);
