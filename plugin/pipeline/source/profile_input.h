#pragma once

#include "calibration/target_patches.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"

/// An area of the picture (inches) as the road hands it to an input profile, which is what a calibration has
/// to measure. The frame doesn't count. Throws as `readPictureArea` does.
TargetPicture readProfileInput(RunOrder order, const DoubleRect& area, Progress& progress);
