#pragma once

#include <vector>

#include "autodetect/finder/turned_box.h"
#include "imaging/bitmap.h"

/// Finds the prints on a scan by their straight sides: on a lid or on album pages, also where they touch or
/// overlap a little. A white border is left out. `areas` are boxes around what stands out from the lid, for
/// prints whose sides aren't straight. All lengths are pixels.
std::vector<TurnedBox> findPrints(const Bitmap& scan, double shortestSide,
                                  const std::vector<TurnedBox>& areas);
