/*
 * Wraps colours in a closed skin of triangles and tells where rays from the centre and free lines
 * meet it. `wrap` builds the skin twice: the first hull measures how far the surface around each
 * colour reaches, and the second is made from distances corrected by it. The hull only decides
 * which colours become corners together, while the stored planes go through the real colours.
 * Queries along a ray look up a starting triangle in `starts_` and walk on from there, so that
 * table must be filled before them; `intersectLine` tries all triangles instead.
 */
#include "qtdialogs/profiling/gamut/gamut_surface.h"

#include <algorithm>

#include "qtdialogs/profiling/gamut/convex_hull.h"

namespace {

constexpr double wallTolerance = 1e-8;
constexpr std::size_t startsPerAxis = 32;

// The centre itself and colours that are not finite get an arbitrary direction, so that no NaN
// reaches the conversion to an index in `startIndexOf`.
Vector3 directionFromCentre(const Vector3& color) {
  const Vector3 offset = color - gamutCentre;
  const double length = vec3Norm(offset);
  return length > 1e-9 && std::isfinite(length) ? 1 / length * offset : Vector3{1, 0, 0};
}

/// The fourth root makes a gamut nearly a ball, whose convex hull misses only its deepest hollows.
double hullRadiusOf(const Vector3& color) {
  // A distance of 16 becomes 40 and one of 81 becomes 60, so a ratio of 5 shrinks to 1.5.
  return 20 * std::sqrt(std::sqrt(vec3Distance(color, gamutCentre)));
}

// The factor 0.499 keeps a part of exactly 1 inside the table: 2 * 15.968 is 31.9 and gives 31,
// where 0.5 would give 32. The first part counts most, as the constructor assumes when it takes an
// index apart.
std::size_t startIndexOf(const Vector3& direction) {
  std::size_t index = 0;
  for (const double part : direction)
    index = index * startsPerAxis + std::size_t((part + 1) * (0.499 * startsPerAxis));
  return index;
}

}  // namespace

GamutSurface GamutSurface::wrap(std::span<const GamutSamples::Vertex> vertices, double resolution) {
  std::vector<double> radii;
  for (const auto& vertex : vertices) radii.push_back(hullRadiusOf(vertex.color));
  const GamutSurface rough(vertices, radii);
  // In the second hull a colour only has to stand out from the surface around it.
  for (std::size_t i = 0; i < radii.size(); ++i)
    radii[i] = std::max(radii[i] + 40 - rough.surroundingHullRadius(vertices[i].color, resolution), 0.0);
  // A colour at 50 whose surroundings average 49 gets 41, and one at 47 gets 38. Without the limit
  // at zero, a negative radius would put a colour on the opposite side of the centre.
  return GamutSurface(vertices, radii);
}

// Both spans must be equally long and in the same order, as the corners of the hull serve as
// indexes into `vertices`.
GamutSurface::GamutSurface(std::span<const GamutSamples::Vertex> vertices,
                           std::span<const double> hullRadii) {
  std::vector<Vector3> warped;
  for (std::size_t i = 0; i < vertices.size(); ++i)
    warped.push_back(hullRadii[i] * directionFromCentre(vertices[i].color));

  for (const HullTriangle& face : convexHullAroundOrigin(warped)) {
    const auto corner = [&](std::size_t j) { return vertices[face.corners[j % 3]].color - gamutCentre; };
    // A default plane stands in where none is found, because dropping the triangle would shift the
    // indexes in `neighbours`.
    const auto planeThrough = [](const Vector3& a, const Vector3& b, const Vector3& c) {
      return planeFromPoints(a, b, c).value_or(SpacePlane());
    };
    Triangle triangle{planeThrough(corner(0), corner(1), corner(2)), {}, face.neighbours};
    // Wall j holds the edge from corner j to the next, and `walkToward` leaves through it to
    // `neighbours[j]`, so the two arrays must keep the same order.
    for (std::size_t j = 0; j < 3; ++j) triangle.walls[j] = planeThrough({}, corner(j), corner(j + 1)).normal;
    triangles_.push_back(triangle);
  }
  if (triangles_.empty()) throw NoGamut();

  // The cube of 32768 cells is indexed by direction, but unit vectors only fall into cells near
  // the sphere of radius 16. The others keep 0 and are not looked up.
  starts_.resize(startsPerAxis * startsPerAxis * startsPerAxis);
  for (std::size_t i = 0, found = 0; i < starts_.size(); ++i) {
    const auto part = [](std::size_t index) {
      return double(index % startsPerAxis) + 0.5 - startsPerAxis / 2.0;
    };
    const Vector3 direction{part(i / startsPerAxis / startsPerAxis), part(i / startsPerAxis), part(i)};
    // A cell reaches at most 0.87 from its middle, so a margin of 1 catches those that the sphere
    // passes through. The corner cell, at 26.8 from the centre, is left out.
    const bool touchesSphere = std::abs(vec3Norm(direction) - startsPerAxis / 2.0) < 1;
    // Each walk begins where the last one ended, which is usually close by and keeps it short.
    if (touchesSphere) starts_[i] = found = walkToward(direction, found);
  }
}

// Averages the surface at four points around the colour's direction, on a square in the tangent
// plane. At a resolution of 9 they lie 1.5 to each side.
double GamutSurface::surroundingHullRadius(const Vector3& color, double resolution) const {
  const Vector3 onSurface = radialSurface(color);
  const Matrix3 toTangent = mat3RotationScale({0, 0, 1}, directionFromCentre(color));
  const double reach = resolution / 6;
  double sum = 0;
  for (const double x : {-reach, reach}) {
    for (const double y : {-reach, reach})
      sum += hullRadiusOf(radialSurface(onSurface + multiplyMatrix3Vector(toTangent, {x, y, 0})));
  }
  return sum / 4;
}

/// On the triangles of a convex hull such a walk never goes round in a circle; the limit is for rounding.
std::size_t GamutSurface::walkToward(const Vector3& direction, std::size_t start) const {
  std::size_t at = start;
  for (std::size_t steps = 0; steps < triangles_.size(); ++steps) {
    const Triangle& triangle = triangles_[at];
    std::size_t wall = 0;
    while (wall < 3 && vec3Dot(triangle.walls[wall], direction) <= wallTolerance) ++wall;
    if (wall == 3) break;
    // The direction lies beyond this wall, so the triangle on its other side is nearer to it.
    at = triangle.neighbours[wall];
  }
  return at;
}

// The normal points toward the centre, so the slope along an outgoing ray is negative: an offset
// of 20 and a slope of -0.5 give a distance of 40. Any other slope yields the centre instead of a
// division by zero.
Vector3 GamutSurface::radialSurface(const Vector3& color) const {
  const Vector3 direction = directionFromCentre(color);
  const SpacePlane& plane = triangles_[walkToward(direction, starts_[startIndexOf(direction)])].plane;
  const double slope = vec3Dot(plane.normal, direction);
  return gamutCentre + (slope < 0 ? -plane.offset / slope : 0) * direction;
}

// Where the surface falls onto the centre, the result is 0 and not infinite.
double GamutSurface::relativeRadius(const Vector3& color) const {
  const double radius = vec3Distance(radialSurface(color), gamutCentre);
  return radius > 0 ? vec3Distance(color, gamutCentre) / radius : 0;
}

bool GamutSurface::Triangle::covers(const Vector3& offset) const {
  // All three are computed, since a branch for each would be guessed wrong half of the time.
  return std::max(std::max(vec3Dot(walls[0], offset), vec3Dot(walls[1], offset)),
                  vec3Dot(walls[2], offset)) <= wallTolerance;
}

std::optional<GamutSurface::Crossings> GamutSurface::intersectLine(const Vector3& start,
                                                                   const Vector3& end) const {
  const Vector3 origin = start - gamutCentre, way = end - start;
  std::optional<Crossings> found;
  for (const Triangle& triangle : triangles_) {
    const double slope = vec3Dot(triangle.plane.normal, way);
    // Skips planes parallel to the line and, because the test is negated, slopes that are NaN. Two
    // equal points thus give no crossing.
    if (!(std::abs(slope) >= 1e-10)) continue;
    const double t = -planeValue(triangle.plane, origin) / slope;
    if (!triangle.covers(origin + t * way)) continue;
    // Only the outermost hits are kept, so a line through an edge may count twice without harm,
    // and gaps at a hollow in between are ignored.
    found = found ? Crossings{std::min(found->first, t), std::max(found->last, t)} : Crossings{t, t};
  }
  return found;
}
