#pragma once

#include <vector>

#include "autodetect/finder/turned_box.h"
#include "imaging/bitmap.h"

/// Finds the pictures, whole or half frames, on all strips of 35 mm film whose perforation shows. Blank and
/// fogged frames are left out, and so are those that the film's end or the bitmap's edge cuts short.
std::vector<TurnedBox> findPicturesOnStrips(const Bitmap& bitmap);
