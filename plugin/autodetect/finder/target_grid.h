#pragma once

#include <optional>

#include "autodetect/finder/picture_regions.h"
#include "autodetect/finder/turned_box.h"

/// The corners at which a target's grid lies on the strongest edges. `area` is turned as the target is, and
/// covers at least most of its patches. It gives nothing when there are no patches.
std::optional<Quad> fitTargetGrid(const Bitmap& preview, const TurnedBox& area, TargetGrid grid);

/// The area, turned by up to 12 degrees to where the edges in it line up best.
TurnedBox turnedLikeItsEdges(const Bitmap& preview, const TurnedBox& area);
