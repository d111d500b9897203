#pragma once

#include "retouch/defect_map.h"
#include "retouch/infrared/infrared_tuning.h"

/// No pixel that is farther away has any part in what `liftSmears` does.
int reachOfSmears(const DefectEngineTuning& tuning);

/// A large blot often lies in a smear that fades too slowly to stand out from its surroundings, and would be
/// filled with the smear's grey. This gives the smear its light back, in the picture and in the infrared.
/// What it has made white on a negative is left to the filling. Only clean pixels within `area` change.
template <class Sample>
void liftSmears(ImageView<Sample> visible, ImageView<Sample> infrared, const Rect& area,
                const DefectEngineTuning& tuning, const InfraredScan& scan, DefectMap& map);
