#pragma once

#include "imaging/scratch_picture.h"
#include "platform/geometry.h"
#include "retouch/infrared/infrared_scan.h"

/// Tells how far the infrared scan lies beside the visible one: the visible pixel p belongs to the infrared
/// pixel p - shift. No shift when none is found. The pictures have one size and depth. Throws `WorkFailed` or
/// `WorkCancelled`.
Point measureAlignment(const ScratchPicture& visible, const ScratchPicture& infrared,
                       const InfraredScan& scan, Progress& progress);
