#pragma once

#include "pipeline/run_order.h"
#include "platform/progress.h"

/// The order's frame with its film measured on a small picture of just that frame. A positive, and a negative
/// whose expansion is set by hand, stay as they are and cost no reading. Throws as `readPictureArea` does.
FrameSettings measureFilm(const RunOrder& order, Progress& progress);
