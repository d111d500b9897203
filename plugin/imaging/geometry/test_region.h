#pragma once

#include "imaging/geometry/region.h"

inline bool covers(const Region& region, Point pixel) {
  return !(region & Region({pixel.x, pixel.y, pixel.x + 1, pixel.y + 1})).isEmpty();
}
