#pragma once

#include "platform/progress.h"
#include "retouch/defect_fill.h"
#include "retouch/defect_layers.h"

/// Finds dust and scratches in line-planar rows by their looks alone. `origin` is the rows' place in the
/// picture. Throws `WorkCancelled`.
template <class Sample>
DefectMap detectDefects(ImageView<const Sample> image, Point origin, const DefectLayer& layer,
                        const Progress& progress);

/// No row that is farther away has any part in a mark.
int detectionReach(const DefectRemovalSettings& settings);

FillRule softwareFillRule(const DefectRemovalSettings& settings);
