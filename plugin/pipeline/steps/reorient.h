#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

/// Straightens the rows of `geometry.pixels` by the frame's free angle, then turns and mirrors them. For all
/// but a mirror from left to right, this call takes the whole picture into a scratch file, and
/// the level of `progress` that is open then says what its rows are waiting for.
Rows reorient(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress);
