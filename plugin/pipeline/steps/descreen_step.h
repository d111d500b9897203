#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

bool descreens(const FrameSettings& frame);

/// The size at which the frame's area is read: its own, or the one that `descreen` starts from.
PixelSize sizeToRead(const RunOrder& order, const FrameGeometry& geometry);

/// Smooths a printing screen away and brings the rows to the frame's size.
Rows descreen(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress);
