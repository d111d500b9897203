#pragma once

#include <cstdint>

#include "imaging/image.h"
#include "platform/progress.h"
#include "retouch/defect_layers.h"
#include "retouch/infrared/infrared_scan.h"
#include "retouch/infrared/infrared_statistics.h"

// One layer's work on a detail in memory: line-planar, grey or red, green, blue. Away from the detail's edges
// the pixels are those that `removeDefects` gives. `origin` is the detail's place in the picture, where the
// layer's mask lies. Both throw `WorkCancelled`.
//
// Automatic settings come from `estimateDetectionSettings` (software/automatic_detection.h) and
// `estimateAutomaticStrength` (infrared/infrared_tuning.h), the shift from `measureAlignment`
// (infrared/shift_search.h).

enum class DefectView {
  marked,  ///< defects in red; what was found but is taken for texture in green; grey gets three channels
  corrected,
};

void removeDefectsInPreview(Image<std::uint8_t>& detail, Point origin, const DefectLayer& layer,
                            DefectView view, const Progress& progress);

/// `infrared` lies exactly under the detail, as `readInfraredUnder` gives it. `statistics` are those of the
/// whole picture and serve any number of calls.
void removeInfraredDefectsInPreview(Image<std::uint8_t>& detail, InfraredPlane<std::uint8_t> infrared,
                                    Point origin, const DefectLayer& layer, const InfraredScan& scan,
                                    const InfraredStatistics& statistics, DefectView view,
                                    const Progress& progress);
