#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

// A scan may carry its infrared channel behind the picture: 16 bits for each pixel, up to the end of the
// file. These calls and their rows throw `WorkFailed` when it is missing, cut off or of another size.

/// The grey rows that lie under the frame's area before it is turned, in the frame's depth and in the gamma
/// that dust removal works in.
Rows readInfraredOfFrame(const RunOrder& order, const FrameGeometry& geometry);
/// That gamma, divided by the one of the file's samples.
double infraredGammaChange(const RunOrder& order);

/// The channel for a file that keeps it: 16 bits in the place and gamma of the delivered picture.
Rows prepareInfraredRun(const RunOrder& order, Progress& progress);
