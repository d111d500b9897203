#pragma once

#include "platform/progress.h"
#include "retouch/defect_map.h"
#include "settings/frame_settings.h"

/// Marks specks and hairs in line-planar rows: what is narrow and stands out along rows, columns or either
/// diagonal.
template <class Sample>
void scanDirectionalDefects(ImageView<const Sample> image, const DefectRemovalSettings& settings,
                            DefectMap& map, const Progress& progress);

int directionalScanReach(const DefectRemovalSettings& settings);

/// The contrast, of 255, that a defect must exceed at a `detection` of 1 to 100; and the way back.
int thresholdForDetection(int detection);
int detectionForThreshold(int threshold);
