#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "autodetect/finder/prints/straight_edges.h"
#include "autodetect/finder/turned_box.h"

/// No print, not even a panorama, is longer than so many times its height.
constexpr double longestPrintShape = 3.6;

inline double elongation(const TurnedBox& box) {
  return std::max(box.width(), box.height()) / std::min(box.width(), box.height());
}

/// A rectangle that may be a print.
struct PrintCandidate {
  TurnedBox box;
  double clearness = 0;  ///< It is 1 when all four sides lie on edges from end to end.
  /// Each side runs from its corner to the next. One that wasn't found by its edges has none.
  std::array<const StraightEdge*, 4> sides{};
  Quad corners{};
};

/// Sums up the shares of the sides that lie on edges.
double clearnessOf(const std::array<double, 4>& shares);

/// Joins edges to rectangles with sides of at least `shortestSide` pixels. The clearest come first, and of
/// nearly equal ones only the clearest is kept. They point to their edges.
std::vector<PrintCandidate> rectanglesOfEdges(const std::vector<StraightEdge>& edges, double shortestSide);
