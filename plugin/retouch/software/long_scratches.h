#pragma once

#include "retouch/defect_layers.h"
#include "retouch/defect_map.h"

/// Marks faint straight scratches along one axis of line-planar rows: narrow lines that go on without a gap
/// for the layer's length, inside its mask. `origin` is the rows' place in the picture.
template <class Sample>
void detectLongScratches(ImageView<const Sample> image, Point origin, const DefectLayer& layer,
                         DefectMap& map);

/// The reach is given in rows.
int longScratchReach(const DefectRemovalSettings& settings);
