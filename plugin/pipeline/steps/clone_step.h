#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

bool hasCloneStrokes(const RunOrder& order);

/// Paints the frame's clone strokes on its area as it lies in the file. When the rows are only a part of the
/// frame, as under a zoom, what the strokes copy from the rest is read from the file.
Rows replayCloneStrokes(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress);
