#pragma once

#include <optional>
#include <vector>

#include "autodetect/finder/turned_box.h"
#include "imaging/bitmap.h"

/// The even colour that pictures lie on: a lid, a holder, a mount, a film's base.
struct Background {
  RgbColor color;
  int tolerance = 0;  ///< levels by which each of its channels may differ
};

/// Gives the colour of the outer 2 percent of an area, when at least half of them have it.
std::optional<Background> backgroundOfRim(const Bitmap& bitmap, const TurnedBox& area);
/// Where pictures reach the edges, this gives the colour of the even lanes that cross the whole bitmap
/// between them.
std::optional<Background> backgroundOfLanes(const Bitmap& bitmap);

/// Neighbouring pixels that aren't background.
struct ForegroundArea {
  TurnedBox box;    ///< the smallest around them
  double fill = 0;  ///< the share of it that they cover
};

/// The largest first. Specks, hairs, areas with less than the smallest fill and what lies inside another's
/// box are left out.
std::vector<ForegroundArea> findForegroundAreas(const Bitmap& bitmap, const TurnedBox& area,
                                                const Background& background, double smallestFill = 0);
