#pragma once

#include <cstdint>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/quad.h"

/// A line through a bitmap, and where on it the colour changes across it.
struct StraightEdge {
  DoublePoint origin{}, direction{};
  /// The bitmap's own border counts as a weak edge, since a print may reach beyond it.
  bool isBorder = false;
  /// It sums up the length that lies on an edge, pixel by pixel from `origin` on.
  std::vector<float> lengthOnEdge{};

  /// The share of the line between two places on it that lies on an edge.
  double support(DoublePoint from, DoublePoint to) const;
};

/// Finds the lines that have an unbroken edge of at least `shortest` pixels, however faint, and adds the
/// bitmap's borders.
std::vector<StraightEdge> findStraightEdges(const Bitmap& bitmap, double shortest);
