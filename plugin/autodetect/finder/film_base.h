#pragma once

#include <optional>

#include "autodetect/finder/turned_box.h"
#include "imaging/bitmap.h"

// The unexposed base of a negative is clearer than its pictures, whatever its colour and however unevenly it
// is lit.

/// A holder's window shows a narrow rim of the base around the picture. Sides without such a rim stay.
TurnedBox withoutRimOfBase(const Bitmap& negative, const TurnedBox& window);

/// The picture on a piece of film that fills the bitmap, as a camera takes it: found by its straight sides.
std::optional<TurnedBox> pictureOnBase(const Bitmap& negative);
