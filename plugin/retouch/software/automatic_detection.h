#pragma once

#include <cstdint>

#include "imaging/image_view.h"
#include "settings/frame_settings.h"

/// Sets `defectSize`, `detection`, `intensity` and `defectType` from a line-planar detail and the picture's
/// pixels per inch, so that all but a twentieth of the detail's own contrasts stay below the threshold.
void estimateDetectionSettings(DefectRemovalSettings& settings, ImageView<const std::uint8_t> detail,
                               int resolution);
