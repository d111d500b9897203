#pragma once

#include "imaging/preview_pictures.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"

/// The order's frame with its film measured on a small picture of just that frame. A positive, a negative
/// whose expansion is set by hand, and one that has been measured where it lies stay as they are and cost no
/// reading. Throws as `readPictureArea` does.
FrameSettings measureFilm(const RunOrder& order, Progress& progress);
/// Measures on pictures that are there. A frame without a chosen film may turn out to be black and white.
FrameSettings measureFilm(RunOrder order, const PreviewPictures& pictures);
