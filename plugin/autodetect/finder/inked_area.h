#pragma once

#include <optional>

#include "autodetect/finder/turned_box.h"
#include "imaging/bitmap.h"

/// Finds the patches of a printer's target: the connected area that is darker than the paper and holds the
/// most colour. The sheet's margin parts it from a lid of any colour, and from the texts.
std::optional<TurnedBox> findInkedArea(const Bitmap& preview);
