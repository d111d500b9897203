/*
 * Finds a partner on the destination's surface for each primary vertex of the source by minimising
 * a cost that also depends on the vertex's neighbours. `SurfaceSearch` first gives each vertex its
 * targets and a starting place, then links neighbours, and `settle` improves one vertex after
 * another until the moves become small. `pairs` reads the places out afterwards. Some vertices are
 * searched backwards on the source's surface, and `project` and `resultOf` hide this from the cost
 * function.
 */
#include "qtdialogs/profiling/gamut/surface_mapping.h"

#include <algorithm>
#include <limits>

#include "imaging/numbers/minimise.h"
#include "imaging/numbers/shuffled_random.h"
#include "qtdialogs/profiling/color/color_math.h"
#include "qtdialogs/profiling/gamut/cusp_alignment.h"

namespace {

double radiusOf(const Vector3& color) {
  return vec3Distance(color, gamutCentre);
}

Vector3 pushedOutward(const Vector3& color, double push) {
  return vec3StepToward(gamutCentre, color, radiusOf(color) + push);
}

/// The cost of a difference, with weights for its lightness, chroma and hue.
double weightedDifference(const Vector3& wish, const Vector3& color, const Vector3& weights) {
  const double lightness = (wish[0] - color[0]) * (wish[0] - color[0]);
  const double chromaStep = chromaOf(wish) - chromaOf(color), chroma = chromaStep * chromaStep;
  // Hue is what lightness and chroma leave of the squared distance: between (50, 20, 0) and (50,
  // 0, 20) it is all 800. Rounding can take it just below zero, for which the power would be NaN.
  const double hue = std::max(vec3DistanceSquared(wish, color) - lightness - chroma, 0.0);
  // The terms are squares, so the cost grows with the distance to the power 1.4: twice the
  // distance costs 2.6 times as much, not 4 times.
  return std::pow(vec3Dot(weights, {lightness, chroma, hue}), 0.7);
}

/// The search for the place of one vertex.
struct SurfaceVertex {
  Vector3 source;
  GamutMappingWeights weights;
  Vector3 absoluteTarget, radialTarget;
  /// Where the source is the smaller gamut, the search runs backwards: from the destination's surface to the
  /// nearest colour on that of the source.
  bool isSwapped = false;
  // `workingPoint` lies on the surface being searched, which is the source's when swapped.
  // `result` is what the cost compares with the targets.
  Vector3 workingPoint, result;
  double bestError = std::numeric_limits<double>::infinity();
  // These point into `vertices_`, which must not grow or move once they are set.
  std::vector<const SurfaceVertex*> neighbours;
};

class SurfaceSearch {
 public:
  // Only references to both surfaces and to the parameters are kept, so they must outlive the
  // search.
  SurfaceSearch(const CblGamut& source, const CblGamut& destination, const GamutMappingParams& params)
      : source_(source.surface()),
        destination_(destination.surface()),
        params_(params),
        alignment_(source, destination) {
    for (const auto& vertex : source.vertices()) {
      if (vertex.isPrimary) vertices_.push_back(startVertex(source_.radialSurface(vertex.color)));
    }
    linkNeighbours();
  }

  /// Every vertex follows its neighbours, so the passes go on until nothing has moved much for a while.
  void settle(const StepProgress& progress) {
    constexpr int mostPasses = 100, calmPassesNeeded = 5;
    constexpr double calmMove = 3, jitter = 50;
    ShuffledRandom random;
    for (int pass = 0, calmPasses = 0; pass < mostPasses && calmPasses < calmPassesNeeded; ++pass) {
      double largestMove = 0;
      for (SurfaceVertex& vertex : vertices_) {
        progress(double(pass) / mostPasses);
        Vector3 start = vertex.workingPoint;
        // The first pass starts from the vertex's own place. Later ones start up to 50 away on
        // each axis to escape local minima, which costs nothing since `improve` only accepts a
        // lower error.
        for (double& part : start) part += pass > 0 ? random.randomUniform(-jitter, jitter) : 0;
        // Results change in place, so vertices later in the same pass already follow the new ones.
        largestMove = std::max(largestMove, improve(vertex, start));
      }
      // One large move starts the count again, as a single calm pass may just have had unlucky
      // starts.
      calmPasses = largestMove < calmMove ? calmPasses + 1 : 0;
    }
  }

  std::vector<SurfacePair> pairs() const {
    std::vector<SurfacePair> all;
    for (const SurfaceVertex& vertex : vertices_) {
      if (vertex.isSwapped) {
        // Here the search moved along the source, and after the swap `absoluteTarget` is the fixed
        // place on the destination.
        all.push_back({vertex.workingPoint, vertex.absoluteTarget, false});
      } else {
        all.push_back(
            {vertex.source, vertex.result, radiusOf(vertex.radialTarget) <= radiusOf(vertex.source)});
      }
    }
    return all;
  }

 private:
  // Sets the targets in an order that matters: `project` depends on `isSwapped`, so the starting
  // place comes last.
  SurfaceVertex startVertex(const Vector3& color) const {
    const GamutMappingWeights weights = params_.weightsForHue(color);
    const Vector3 aligned = alignment_.alignToCusps(color, weights);
    const bool expands = params_.surfaceExpansion > 0;

    SurfaceVertex vertex;
    vertex.radialTarget = destination_.radialSurface(aligned);
    // Without expansion, the destination's own surface stands in for a colour that it holds.
    const bool moves = expands || radiusOf(aligned) > radiusOf(vertex.radialTarget);
    // Without expansion, a colour at radius 40 where the destination reaches 48 is replaced by the
    // destination's colour at 48.
    vertex.source = moves ? color : vertex.radialTarget;
    // The source may have been replaced, so its weights are worked out again.
    vertex.weights = params_.weightsForHue(vertex.source);
    vertex.absoluteTarget = pushedOutward(moves ? aligned : vertex.radialTarget, weights.push);
    // With a push of 10, a colour at 35 comes to 45, still inside a destination that reaches 48.
    // The destination's point then becomes the target, and the search runs over the source.
    vertex.isSwapped = expands && radiusOf(vertex.absoluteTarget) < radiusOf(vertex.radialTarget);
    if (vertex.isSwapped) std::swap(vertex.absoluteTarget, vertex.radialTarget);
    vertex.workingPoint = vertex.result = project(vertex, vertex.absoluteTarget);
    return vertex;
  }

  /// Takes the nearest vertex each way along each axis, and keeps the nearest four of those.
  void linkNeighbours() {
    std::vector<Vector3> directions;
    // At distance 1 from the centre, gaps compare directions alone, whatever the radii are.
    for (const auto& vertex : vertices_)
      directions.push_back(vec3StepToward(gamutCentre, vertex.absoluteTarget, 1));

    for (std::size_t i = 0; i < vertices_.size(); ++i) {
      std::array<std::pair<double, const SurfaceVertex*>, 6> nearest;
      nearest.fill({std::numeric_limits<double>::infinity(), nullptr});
      for (std::size_t other = 0; other < vertices_.size(); ++other) {
        const Vector3 gap = directions[i] - directions[other];
        const auto longest = std::ranges::max_element(gap, {}, [](double part) { return std::abs(part); });
        // Each axis has a slot for either sign: a gap of (0.1, -0.3, 0.2) is longest on axis 1 and
        // negative, so it belongs in slot 3. This spreads the neighbours around the vertex.
        auto& slot = nearest[2 * std::size_t(longest - gap.begin()) + (*longest < 0 ? 1 : 0)];
        if (other != i && vec3NormSquared(gap) < slot.first) slot = {vec3NormSquared(gap), &vertices_[other]};
      }
      // Empty slots are infinitely far and go to the end; they are null and are skipped below if
      // fewer than four were filled.
      std::ranges::sort(nearest);
      for (const auto& [distance, neighbour] : std::span(nearest).first(4)) {
        if (neighbour) vertices_[i].neighbours.push_back(neighbour);
      }
    }
  }

  Vector3 project(const SurfaceVertex& vertex, const Vector3& point) const {
    return (vertex.isSwapped ? source_ : destination_).radialSurface(point);
  }

  // A swapped candidate is aligned and pushed as `startVertex` does with a source colour, so that
  // it can be compared with a target on the destination.
  Vector3 resultOf(const SurfaceVertex& vertex, const Vector3& projected) const {
    if (!vertex.isSwapped) return projected;
    const GamutMappingWeights weights = params_.weightsForHue(projected);
    return pushedOutward(alignment_.alignToCusps(projected, weights), weights.push);
  }

  // A vertex without neighbours expects no move, and the loop then never divides by zero.
  static Vector3 meanMoveOfNeighbours(const SurfaceVertex& vertex) {
    Vector3 mean{};
    for (const SurfaceVertex* neighbour : vertex.neighbours)
      mean = mean + 1 / double(vertex.neighbours.size()) * (neighbour->result - neighbour->absoluteTarget);
    return mean;
  }

  double mappingError(const SurfaceVertex& vertex, const Vector3& expectedMove, const Vector3& point) const {
    const Vector3 result = resultOf(vertex, project(vertex, point)), &target = vertex.absoluteTarget;
    // The neighbours tell the direction of the move, and not its length.
    const double expectedLength = vec3Norm(expectedMove);
    // If the neighbours move by 2 on average and this result by 6, their move is stretched by 3. A
    // mean near zero has no usable direction and is left as it is.
    const double stretch = expectedLength > 1e-4 ? vec3Distance(result, target) / expectedLength : 1;
    // The last term ties the free point to its result. Moving along a ray leaves the projection
    // unchanged, so without it the search would have a direction with no slope.
    return weightedDifference(target + stretch * expectedMove, result, vertex.weights.smoothness) +
           weightedDifference(target, result, vertex.weights.absolute) +
           weightedDifference(vertex.radialTarget, result, vertex.weights.radial) +
           vec3DistanceSquared(point, result);
  }

  /// Tells how far the vertex has moved.
  double improve(SurfaceVertex& vertex, const Vector3& start) const {
    const Vector3 expectedMove = meanMoveOfNeighbours(vertex);
    const SearchPoint found = powellMinimise(
        [&](const Vector3& point) { return mappingError(vertex, expectedMove, point); }, start, 0.2, 100);
    // The negated test also rejects an error that is NaN, and the vertex then keeps its place.
    if (!(found.value < vertex.bestError)) return 0;
    const Vector3 before = std::exchange(vertex.workingPoint, project(vertex, found.point));
    // `result` must be renewed together with `workingPoint`, because the neighbours read it for
    // their expected move.
    vertex.result = resultOf(vertex, vertex.workingPoint);
    vertex.bestError = found.value;
    return vec3Distance(before, vertex.workingPoint);
  }

  const GamutSurface &source_, &destination_;
  const GamutMappingParams& params_;
  CuspAlignment alignment_;
  std::vector<SurfaceVertex> vertices_;
};

}  // namespace

std::vector<SurfacePair> mapSurface(const CblGamut& source, const CblGamut& destination,
                                    const GamutMappingParams& params, const StepProgress& progress) {
  SurfaceSearch search(source, destination, params);
  search.settle(progress);
  return search.pairs();
}
