#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "settings/output_size.h"

// The steps of the road that look at a pixel's neighbours. One that the frame doesn't ask for hands its rows
// on.

/// The size at which the frame's area is read: its own, or the one that `descreen` starts from.
PixelSize sizeToRead(const RunOrder& order, const FrameGeometry& geometry);
/// Smooths a printing screen away and brings the rows to the frame's size.
Rows descreen(Rows rows, const RunOrder& order, const FrameGeometry& geometry);

Rows removeRedEyes(Rows rows, const RunOrder& order, const FrameGeometry& geometry);

/// Unsharp mask or grain removal.
Rows sharpen(Rows rows, const RunOrder& order);
