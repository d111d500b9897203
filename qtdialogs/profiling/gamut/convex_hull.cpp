/*
 * Builds a convex hull step by step and returns its triangles with their neighbours. It starts
 * from four far-apart points, inserts the points one after another, and at the end checks that the
 * origin is inside before it links the faces. Throughout, each face keeps its corners in such an
 * order that its plane is positive towards the inside; the visibility test, the rim search and the
 * linking rely on that.
 */
#include "qtdialogs/profiling/gamut/convex_hull.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

using HullEdge = std::pair<std::size_t, std::size_t>;

/// Grows from a tetrahedron: each point outside replaces the faces that it sees by a cone over their rim.
class GrowingHull {
 public:
  explicit GrowingHull(std::span<const Vector3> points) : points_(points) {
    auto [a, b, c, d] = chooseSeeds();
    // Puts d on the positive side of a, b, c. The four faces below are written for that case, with
    // each edge running once in either direction.
    if (vec3Dot(vec3Cross(points[b] - points[a], points[c] - points[a]), points[d] - points[a]) < 0)
      std::swap(b, c);
    addFace(a, b, c);
    addFace(a, d, b);
    addFace(a, c, d);
    addFace(b, d, c);
  }

  void insert(std::size_t point) {
    std::vector<HullEdge> edges;
    // Goes backwards because removeFace fills the gap with the last face, which by then has been
    // checked.
    for (std::size_t i = planes_.size(); i-- > 0;) {
      // Points in a plane, or outside it by no more than rounding, count as inside, so they don't
      // create sliver faces.
      if (planeValue(planes_[i], points_[point]) >= -1e-10) continue;
      for (std::size_t j = 0; j < 3; ++j) edges.push_back(edge(i, j));
      removeFace(i);
    }
    for (const auto& [from, to] : edges) {
      // An edge between two removed faces occurs in both directions and is dropped. If (1, 2, 3)
      // and (2, 1, 4) go, 1-2 cancels 2-1, and the other four edges form the rim. They keep their
      // direction, which orients the new faces.
      if (std::ranges::find(edges, HullEdge(to, from)) == edges.end()) addFace(from, to, point);
    }
  }

  bool enclosesOrigin() const {
    // The offset is the plane's value at the origin. An origin that lies on a face doesn't count
    // as enclosed.
    return std::ranges::all_of(planes_, [](const SpacePlane& plane) { return plane.offset > 0; });
  }

  /// Gives no triangles when rounding errors have left a hole.
  std::vector<HullTriangle> linkedTriangles() {
    std::map<HullEdge, std::size_t> owners;
    for (std::size_t i = 0; i < 3 * faces_.size(); ++i) owners[edge(i / 3, i % 3)] = i / 3;
    for (const auto& [each, face] : owners) {
      const auto twin = owners.find({each.second, each.first});
      if (twin == owners.end()) return {};
      const auto& corners = faces_[face].corners;
      // The edge starts at corner j, so the position of its first corner is also the index of the
      // neighbour.
      faces_[face].neighbours[std::size_t(std::ranges::find(corners, each.first) - corners.begin())] =
          twin->second;
    }
    return faces_;
  }

 private:
  // Takes the farthest point in each direction. The size of `points_` marks an empty seed, which
  // the first unused point fills; skipping used points keeps the four indices distinct. This needs
  // at least four points.
  std::array<std::size_t, 4> chooseSeeds() const {
    constexpr std::array<Vector3, 4> directions{
        {{0, 0, 10000}, {0, 8660.254, -5000}, {7500, -4330.127, -5000}, {-7500, -4330.127, -5000}}};
    std::array<std::size_t, 4> seeds;
    seeds.fill(points_.size());
    for (std::size_t i = 0; i < seeds.size(); ++i) {
      for (std::size_t point = 0; point < points_.size(); ++point) {
        if (std::ranges::find(seeds, point) != seeds.end()) continue;
        if (seeds[i] == points_.size() || vec3Dot(directions[i], points_[point] - points_[seeds[i]]) > 0)
          seeds[i] = point;
      }
    }
    return seeds;
  }

  HullEdge edge(std::size_t face, std::size_t j) const {
    return {faces_[face].corners[j], faces_[face].corners[(j + 1) % 3]};
  }

  void addFace(std::size_t a, std::size_t b, std::size_t c) {
    faces_.push_back({{a, b, c}, {}});
    planes_.push_back(planeFromPoints(points_[a], points_[b], points_[c]).value_or(SpacePlane()));
  }

  void removeFace(std::size_t face) {
    // Faces and planes share their index, so both arrays must change together.
    faces_[face] = faces_.back();
    planes_[face] = planes_.back();
    faces_.pop_back();
    planes_.pop_back();
  }

  std::span<const Vector3> points_;
  std::vector<HullTriangle> faces_;
  std::vector<SpacePlane> planes_;  ///< of the faces, with the inside on their positive side
};

}  // namespace

std::vector<HullTriangle> convexHullAroundOrigin(std::span<const Vector3> points) {
  if (points.size() < 4) return {};
  GrowingHull hull(points);
  for (std::size_t point = 0; point < points.size(); ++point) hull.insert(point);
  return hull.enclosesOrigin() ? hull.linkedTriangles() : std::vector<HullTriangle>();
}
