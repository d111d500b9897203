#pragma once

#include <algorithm>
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
};

/// Joins edges to rectangles with sides of at least `shortestSide` pixels. The clearest come first, and of
/// nearly equal ones only the clearest is kept.
std::vector<PrintCandidate> rectanglesOfEdges(const std::vector<StraightEdge>& edges, double shortestSide);
