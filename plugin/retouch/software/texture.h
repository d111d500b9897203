#pragma once

#include "retouch/defect_map.h"

/// Takes those defects for texture that lie where the picture is busy: where a tenth of the variance in a
/// square of `window` pixels reaches `strength`.
template <class Sample>
void confirmCandidates(ImageView<const Sample> image, int window, int strength, DefectMap& map);
