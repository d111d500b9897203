#pragma once

#include <limits>

#include "platform/progress.h"
#include "retouch/defect_map.h"

struct FillRule {
  int radius = 2;       ///< of the window that a pixel is filled from, 1 to 3
  int innerPasses = 0;  ///< each goes `radius` deeper into a large defect; what lies deeper still stays
  /// Inside a large defect, differences below this (of 255) are made up only in part, so that what shows
  /// through it remains.
  int blendLimit = 0;
  bool isDirtWhite = false;  ///< Then nothing shows through a pixel that is white.

  constexpr int windowPixels() const { return (2 * radius + 1) * (2 * radius + 1); }
  /// No pixel that is farther away has any part in a result.
  constexpr int reach() const { return radius * (windowPixels() + innerPasses); }
};

/// Most of the pixel's channels have got to their end.
template <class Sample>
bool isWhite(SourceView<Sample> image, int y, int x) {
  int white = 0;
  for (int c = 0; c < image.channels; ++c)
    white += image.plane(y, c)[std::size_t(x)] == std::numeric_limits<Sample>::max();
  return white > image.channels / 2;
}

/// Closes the defects of line-planar rows from their rims inwards: those pixels first that have the most
/// intact neighbours, which then serve the others. Throws `WorkCancelled`.
template <class Sample>
void fillDefects(ImageView<Sample> image, DefectMapView map, const FillRule& rule, const Progress& progress);
