#pragma once

#include <array>
#include <numbers>
#include <optional>

#include "imaging/numbers/small_matrix.h"
#include "platform/geometry.h"

// Plane geometry. Coordinates grow to the right and downwards; a positive angle turns clockwise on the
// screen.

/// Four corners: top left, top right, bottom right, bottom left.
using Quad = std::array<DoublePoint, 4>;

constexpr DoublePoint operator+(DoublePoint a, DoublePoint b) {
  return {a.x + b.x, a.y + b.y};
}
constexpr DoublePoint operator-(DoublePoint a, DoublePoint b) {
  return {a.x - b.x, a.y - b.y};
}
constexpr DoublePoint operator*(double factor, DoublePoint v) {
  return {factor * v.x, factor * v.y};
}

constexpr double degreesToRadians(double degrees) {
  return degrees * (std::numbers::pi / 180);
}
DoublePoint rotatePointAbout(DoublePoint point, double radians, DoublePoint centre);
double vectorLength2(DoublePoint v);

/// The factors s and t (as x and y) of p = s * u + t * v; nothing when u and v are parallel.
std::optional<DoublePoint> decomposeVector2(DoublePoint u, DoublePoint v, DoublePoint p);

/// Maps p to matrix * p + translation.
struct AffineMap2 {
  Matrix2 matrix{1, 0, 0, 1};
  DoublePoint translation;
};

DoublePoint applyAffine2(const AffineMap2& map, DoublePoint p);

/// The map that takes three points to three others; nothing when the source points lie on one line.
std::optional<AffineMap2> affineFromTriangles(const std::array<DoublePoint, 3>& from,
                                              const std::array<DoublePoint, 3>& to);

/// Maps the unit square onto a quadrilateral, bilinearly.
struct QuadMapping {
  AffineMap2 affine;
  DoublePoint correction;  ///< from the affine image of (1, 1) to the third corner
};

std::optional<QuadMapping> buildQuadMapping(const Quad& quad);
Quad mapUnitPointsToQuad(const QuadMapping& mapping, const Quad& unitPoints);

/// The flags exchange the corners as a mirrored or turned picture shows them.
Quad quadFromRect(const DoubleRect& rect, bool mirrorH = false, bool mirrorV = false, bool turn = false);
Quad rotateQuadAbout(const Quad& quad, double radians, DoublePoint centre);
bool isQuadAllZero(const Quad& quad);
DoublePoint quadCenter(const Quad& quad);
DoubleRect quadBoundsRect(const Quad& quad);

/// It answers false for a quadrilateral that is all zero.
bool isQuadInsideRect(const Quad& quad, const DoubleRect& rect);

struct RotatedRect {
  DoubleRect rect;   ///< before it is turned about its centre
  double angle = 0;  ///< radians, at most an eighth turn either way
  Quad corners;
};

/// The turned rectangle that fits a quadrilateral best.
RotatedRect fitRotatedRectToQuad(const Quad& quad);

/// Distance of a point from the line through two others, negative on its left as seen from `first`; from
/// `first` itself when both are the same.
double signedDistanceToLine(DoublePoint point, DoublePoint first, DoublePoint second);

/// Edges and corners count as inside. `reversed` serves quadrilaterals whose corners run the other way round.
bool isPointInQuad(DoublePoint point, const Quad& quad, bool reversed = false);

/// The corner nearest to a point, when it is less than `reach` away.
std::optional<int> findNearestQuadCorner(DoublePoint point, const Quad& quad, double reach = 5);
