/*
 * Plane geometry on points and four-cornered shapes: rotation, affine and bilinear maps, fitting a
 * turned rectangle, and hit tests. The maps rest on 2 by 2 matrices whose columns are edge
 * vectors; where such a matrix has no inverse, the functions return nothing. `buildQuadMapping`
 * prepares what `mapUnitPointsToQuad` applies. The code relies on the corner order of `Quad`, in
 * which neighbours are one index apart and the last corner joins the first.
 */
#include "imaging/geometry/quad.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

DoublePoint rotatePointAbout(DoublePoint point, double radians, DoublePoint centre) {
  const auto [dx, dy] = point - centre;
  const double cosine = std::cos(radians), sine = std::sin(radians);
  // As y grows downwards, this turns clockwise on the screen: a quarter turn takes (1, 0) to (0,
  // 1), which lies below.
  return centre + DoublePoint{cosine * dx - sine * dy, sine * dx + cosine * dy};
}

double vectorLength2(DoublePoint v) {
  return std::sqrt(v.x * v.x + v.y * v.y);
}

std::optional<DoublePoint> decomposeVector2(DoublePoint u, DoublePoint v, DoublePoint p) {
  // `u` and `v` are the columns, so the inverse yields their factors: u = (2, 0), v = (0, 4) and p
  // = (4, 4) give s = 2 and t = 1.
  const auto inverse = invertMatrix2({u.x, v.x, u.y, v.y});
  if (!inverse) return std::nullopt;
  const auto [s, t] = multiplyMatrix2Vector(*inverse, {p.x, p.y});
  return DoublePoint{s, t};
}

DoublePoint applyAffine2(const AffineMap2& map, DoublePoint p) {
  const auto [x, y] = multiplyMatrix2Vector(map.matrix, {p.x, p.y});
  return map.translation + DoublePoint{x, y};
}

std::optional<AffineMap2> affineFromTriangles(const std::array<DoublePoint, 3>& from,
                                              const std::array<DoublePoint, 3>& to) {
  const DoublePoint s1 = from[1] - from[0], s2 = from[2] - from[0];
  const DoublePoint d1 = to[1] - to[0], d2 = to[2] - to[0];
  const auto inverse = invertMatrix2({s1.x, s2.x, s1.y, s2.y});
  if (!inverse) return std::nullopt;
  // The matrix must take the source edges to the target edges, so it is the target edges times the
  // inverse of the source edges.
  AffineMap2 map{multiplyMatrix2({d1.x, d2.x, d1.y, d2.y}, *inverse), {}};
  // The translation is still zero here, so `applyAffine2` gives the matrix product alone.
  map.translation = to[0] - applyAffine2(map, from[0]);
  return map;
}

std::optional<QuadMapping> buildQuadMapping(const Quad& quad) {
  const auto affine = affineFromTriangles({{{0, 0}, {1, 0}, {0, 1}}}, {quad[0], quad[1], quad[3]});
  // The unit triangle can be inverted, but the resulting matrix cannot when the first, second and
  // fourth corners lie on one line.
  if (!affine || !invertMatrix2(affine->matrix)) return std::nullopt;
  // Zero for a parallelogram. For corners (0, 0), (2, 0), (3, 3), (0, 2) the affine part takes (1,
  // 1) to (2, 2), which leaves (1, 1).
  return QuadMapping{*affine, quad[2] - applyAffine2(*affine, {1, 1})};
}

Quad mapUnitPointsToQuad(const QuadMapping& mapping, const Quad& unitPoints) {
  Quad mapped = unitPoints;
  // The weight x * y is 0 at three corners of the unit square and 1 at (1, 1), so the correction
  // moves the third corner and leaves the others.
  for (DoublePoint& p : mapped) p = applyAffine2(mapping.affine, p) + p.x * p.y * mapping.correction;
  return mapped;
}

Quad quadFromRect(const DoubleRect& rect, bool mirrorH, bool mirrorV, bool turn) {
  const double right = rect.x + rect.width, bottom = rect.y + rect.height;
  const Quad corners{{{rect.x, rect.y}, {right, rect.y}, {right, bottom}, {rect.x, bottom}}};
  Quad quad;
  for (std::size_t i = 0; i < 4; ++i) {
    // Mirroring comes before the turn, as in `OrientationEntry`. With `mirrorH` and `turn`, the
    // top left corner goes to slot 1 and then to slot 2, the bottom right.
    std::size_t slot = i;
    if (mirrorH) slot ^= 1;
    if (mirrorV) slot = 3 - slot;
    if (turn) slot = (slot + 1) % 4;
    quad[slot] = corners[i];
  }
  return quad;
}

Quad rotateQuadAbout(const Quad& quad, double radians, DoublePoint centre) {
  Quad rotated;
  std::ranges::transform(quad, rotated.begin(),
                         [&](DoublePoint corner) { return rotatePointAbout(corner, radians, centre); });
  return rotated;
}

bool isQuadAllZero(const Quad& quad) {
  return quad == Quad{};
}

DoublePoint quadCenter(const Quad& quad) {
  return 0.25 * (quad[0] + quad[1] + quad[2] + quad[3]);
}

DoubleRect quadBoundsRect(const Quad& quad) {
  const auto [left, right] = std::ranges::minmax(quad, {}, &DoublePoint::x);
  const auto [top, bottom] = std::ranges::minmax(quad, {}, &DoublePoint::y);
  return {left.x, top.y, right.x - left.x, bottom.y - top.y};
}

bool isQuadInsideRect(const Quad& quad, const DoubleRect& rect) {
  return !isQuadAllZero(quad) && rectDoubleInside(quadBoundsRect(quad), rect);
}

RotatedRect fitRotatedRectToQuad(const Quad& quad) {
  const DoublePoint centre = quadCenter(quad);
  // Half axes from the centre towards the top and left edges. A level rectangle of 4 by 2 has `up`
  // = (0, -1) and `left` = (-2, 0).
  const DoublePoint up = 0.25 * ((quad[0] + quad[1]) - (quad[3] + quad[2]));
  const DoublePoint left = 0.25 * ((quad[0] + quad[3]) - (quad[1] + quad[2]));
  // The axis that both half axes agree on best.
  double angle = 0.5 * std::atan2(2 * (up.x * up.y - left.x * left.y),
                                  (up.x * up.x - up.y * up.y) - (left.x * left.x - left.y * left.y));
  const double cosine = std::cos(angle), sine = std::sin(angle);
  // Each half axis is projected, `up` onto the angle's direction and `left` onto the one at right
  // angles, which makes the result a true rectangle.
  const double alongUp = cosine * up.x + sine * up.y, alongLeft = cosine * left.y - sine * left.x;
  const DoublePoint a = alongUp * DoublePoint{cosine, sine}, b = alongLeft * DoublePoint{-sine, cosine};

  double halfWidth = std::abs(alongUp), halfHeight = std::abs(alongLeft);
  // The angle follows `up`, so a level rectangle comes out near a quarter turn. Taking that off
  // exchanges the half extents; `a` and `b` stay, which keeps the corners in the order of `Quad`.
  if (std::abs(angle) > pi / 4) {
    angle += angle < 0 ? pi / 2 : -pi / 2;
    std::swap(halfWidth, halfHeight);
  }
  return {{centre.x - halfWidth, centre.y - halfHeight, 2 * halfWidth, 2 * halfHeight},
          angle,
          {centre + a + b, centre + a - b, centre - a - b, centre - a + b}};
}

double signedDistanceToLine(DoublePoint point, DoublePoint first, DoublePoint second) {
  const DoublePoint along = second - first, away = point - first;
  const double length = vectorLength2(along);
  // Two equal points define no direction, and the division below would be by zero.
  if (length == 0) return vectorLength2(away);
  return (along.x * away.y - along.y * away.x) / length;
}

bool isPointInQuad(DoublePoint point, const Quad& quad, bool reversed) {
  // Comparing the sides of the four edges settles the matter for convex shapes.
  for (std::size_t i = 0; i < 4; ++i) {
    const bool negative = signedDistanceToLine(point, quad[i], quad[(i + 1) % 4]) < 0;
    if (negative != reversed) return false;
  }
  return true;
}

std::optional<int> findNearestQuadCorner(DoublePoint point, const Quad& quad, double reach) {
  const auto distance = [&](DoublePoint corner) { return vectorLength2(corner - point); };
  const auto nearest = std::ranges::min_element(quad, {}, distance);
  // `reach` itself is too far: a corner exactly 5 away is not found by default. Of equally near
  // corners the first one counts.
  if (distance(*nearest) >= reach) return std::nullopt;
  return int(nearest - quad.begin());
}
