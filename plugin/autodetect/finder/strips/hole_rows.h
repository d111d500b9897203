#pragma once

#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/quad.h"

/// Light rectangles at one pitch, shaped and spaced like the perforation of 35 mm film.
struct HoleRow {
  struct Hole {
    int number = 0;  ///< Holes that weren't found are counted too.
    DoublePoint centre{};
  };
  std::vector<Hole> holes;  ///< The first has the number 0.

  int lastNumber() const { return holes.back().number; }
  /// The way from one hole to the next, on average.
  DoublePoint step() const { return 1.0 / lastNumber() * (holes.back().centre - holes.front().centre); }
  /// The place of any hole, also beyond the row's ends. It follows a strip that bends or is seen at a slant.
  DoublePoint at(double number) const;
};

/// Places are pixels of the bitmap. The rows with most holes come first.
std::vector<HoleRow> findHoleRows(const Bitmap& bitmap);
