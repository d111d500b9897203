#pragma once

#include <vector>

#include "autodetect/finder/prints/edge_rectangles.h"
#include "imaging/bitmap.h"

/// Finds the prints on a scan by their straight sides: on a lid or on album pages, also where they touch or
/// overlap a little. A white border is left out. `known` are rectangles that another search proposes, for
/// prints whose sides aren't straight. All lengths are pixels.
std::vector<TurnedBox> findPrints(const Bitmap& scan, double shortestSide, std::vector<PrintCandidate> known);
