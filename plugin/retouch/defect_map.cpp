/*
 * Grows the areas of one code in a defect map, and overwrites the codes outside a layer's mask.
 */
#include "retouch/defect_map.h"

#include <algorithm>
#include <cmath>

#include "imaging/parallel_rows.h"

void dilateMap(DefectMap& map, int radius, DefectCode code) {
  if (radius == 0) return;
  // Spreading starts from this copy, so that new pixels don't spread in turn and parallel rows
  // don't disturb each other.
  const DefectMap before = map;
  parallelRows(map.rows(), [&](int y) {
    const auto row = map.view().row(y);
    for (int from = std::max(y - radius, 0); from <= std::min(y + radius, map.rows() - 1); ++from) {
      // Half the width of a disc in that row: radius 3, two rows away, gives 2, so 5 pixels are
      // set.
      const int half = int(std::sqrt(radius * radius - (from - y) * (from - y)));
      forEachCode(before.view().row(from), code, [&](int x) {
        std::fill(row.begin() + std::max(x - half, 0), row.begin() + std::min(x + half + 1, map.width()),
                  code);
      });
    }
  });
}

void clearOutsideMask(DefectMap& map, Point origin, const std::optional<Region>& mask, DefectCode code) {
  if (!mask) return;
  // Subtracted in the picture's coordinates, where the mask lies, then moved back to the map's.
  Region outside = Region(offsetRect({0, 0, map.width(), map.rows()}, origin.x, origin.y)) - *mask;
  outside.offset(-origin.x, -origin.y);
  for (const Rect& rect : outside.rects()) {
    for (int y = rect.top; y < rect.bottom; ++y) {
      std::ranges::fill(map.view().row(y).subspan(rect.left, rectWidth(rect)), code);
    }
  }
}
