#pragma once

#include <array>
#include <span>
#include <vector>

#include "imaging/numbers/vector3.h"

struct HullTriangle {
  std::array<std::size_t, 3> corners;  ///< They go clockwise when seen from outside.
  /// Neighbour j lies across the edge from corner j to the next.
  std::array<std::size_t, 3> neighbours;
};

/// The triangles of the convex hull of `points`; there are none unless it encloses the origin. It is
/// quickest when the outermost points come first.
std::vector<HullTriangle> convexHullAroundOrigin(std::span<const Vector3> points);
