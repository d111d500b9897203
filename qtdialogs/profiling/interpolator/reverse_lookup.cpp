/*
 * Inverts an interpolator of three inputs by cutting each grid cell into simplexes and solving a
 * linear equation on them. The constructor enters the cells in lists, by where their outputs lie
 * on a second grid. `exactInputs` solves the tetrahedra of the cells listed at the target, while
 * `nearestOnFaces` solves the corners, edges and faces of the cells listed at the node nearest to
 * it. Both describe these parts as chains of corners, and pass each solution through
 * `acceptParameters`.
 */
#include "qtdialogs/profiling/interpolator/reverse_lookup.h"

#include <algorithm>
#include <limits>

#include "imaging/numbers/vector3.h"

namespace {

using CellCorners = std::array<Vector3, 8>;

/// A corner, an edge, a face or a simplex of a cell, as a chain of corners of which each has only bits of the
/// one before. Its points are `last corner + sum of t[j] * (corner j - corner j+1)` for ascending t in 0
/// to 1.
template <std::size_t dimension>
struct CornerChain {
  // Each number from 0 to 7 has one bit per axis. The chain 7, 5, 4, 0 is one of the six
  // tetrahedra of a cell.
  std::array<unsigned, dimension + 1> corners;

  Vector3 base(const CellCorners& values) const { return values[corners.back()]; }
  Vector3 edge(const CellCorners& values, std::size_t j) const {
    return values[corners[j]] - values[corners[j + 1]];
  }
  // The sum is a weighted mean of the corners: the first weighs t[0], each middle one the
  // difference between its t and the one before, and the last 1 less the last t. Ascending values
  // within 0 to 1 therefore keep every weight from being negative.
  Vector3 pointAt(const CellCorners& values, const GridPoint<dimension>& t) const {
    Vector3 point = base(values);
    for (std::size_t j = 0; j != dimension; ++j) point = point + t[j] * edge(values, j);
    return point;
  }
  /// What lies in a lower face of a cell belongs to the cell below, if there is one.
  bool belongsToCell(unsigned lowerFaces) const { return (corners.front() | lowerFaces) == 7; }
};

// Counts through all numbers of `dimension + 1` octal digits, one digit per corner, and keeps
// those that form a chain. Dimension 0 keeps all eight corners; dimension 3 keeps 6 of 4096
// numbers.
template <std::size_t dimension>
std::vector<CornerChain<dimension>> makeCornerChains() {
  std::vector<CornerChain<dimension>> chains;
  for (unsigned digits = 0; digits < 8U << 3 * dimension; ++digits) {
    CornerChain<dimension> chain;
    for (std::size_t j = 0; j <= dimension; ++j) chain.corners[j] = digits >> 3 * j & 7;
    const auto breaksChain = [](unsigned upper, unsigned lower) {
      // A corner may neither repeat nor have a bit that the one before lacks: 5 may follow 7, but
      // 2 may not follow 5.
      return upper == lower || (lower & ~upper);
    };
    if (std::ranges::adjacent_find(chain.corners, breaksChain) == chain.corners.end())
      chains.push_back(chain);
  }
  return chains;
}

template <std::size_t dimension>
const std::vector<CornerChain<dimension>>& cornerChains() {
  // The language lets only one thread initialize this, so lookups in several threads can share the
  // table.
  static const auto chains = makeCornerChains<dimension>();
  return chains;
}

/// The parameters of the point of a chain's line, plane or space that is nearest to `target`. They are no
/// numbers when the chain has collapsed; its own edges and corners answer for it then.
template <std::size_t dimension>
GridPoint<dimension> solveChain(const CornerChain<dimension>& chain, const CellCorners& values,
                                const Vector3& target) {
  [[maybe_unused]] const Vector3 way = target - chain.base(values);
  if constexpr (dimension == 0) {
    return {};
  } else if constexpr (dimension == 1) {
    const Vector3 u = chain.edge(values, 0);
    return {vec3Dot(u, way) / vec3Dot(u, u)};
  } else {
    // Cramer's rule; the normal of a face serves as its third edge.
    const Vector3 u = chain.edge(values, 0), v = chain.edge(values, 1), normal = vec3Cross(u, v);
    Vector3 w = normal;
    if constexpr (dimension == 3) w = chain.edge(values, 2);
    // For a face, this divides by the squared length of the normal. The distance from the face
    // would be the third parameter, so leaving that out projects the target onto the face.
    const double scale = 1 / vec3Dot(normal, w);
    const Vector3 across = vec3Cross(w, way);
    GridPoint<dimension> t{scale * vec3Dot(v, across), -scale * vec3Dot(u, across)};
    if constexpr (dimension == 3) t[2] = scale * vec3Dot(normal, way);
    return t;
  }
}

/// Tells whether the parameters lie within their chain, and takes rounding errors off those that do.
template <std::size_t dimension>
bool acceptParameters(GridPoint<dimension>& parameters) {
  constexpr double tolerance = 1e-10;
  double previous = 0;
  for (double& t : parameters) {
    // The negation makes a NaN fail too. Parameters such as {0.3, 0.2, 0.9} are refused because
    // 0.2 is below 0.3, which puts the point outside this simplex.
    if (!(t >= previous - tolerance)) return false;
    // The order is tested on the values before clamping, or a last one above 1 would go unnoticed.
    previous = t;
    t = std::clamp(t, 0.0, 1.0);
  }
  return previous <= 1 + tolerance;
}

// The parameters found among the outputs are used on the grid positions of the same corners, as
// the map is linear within a chain. Only the chain's own corners are filled in, and `pointAt`
// reads no others.
template <std::size_t dimension>
Vector3 inputOfChainPoint(const RegularGrid<3>& grid, std::size_t cell, const CornerChain<dimension>& chain,
                          const GridPoint<dimension>& t) {
  CellCorners inputs;
  for (const unsigned corner : chain.corners)
    inputs[corner] = grid.position(cell + grid.cornerOffset(corner));
  return chain.pointAt(inputs, t);
}

/// Keeps the nearest point of all the chains that it is shown.
struct NearestChainPoint {
  const RegularGrid<3>& grid;
  Vector3 target;
  ReverseLookup::Nearest best{{}, {}, std::numeric_limits<double>::infinity()};

  template <std::size_t dimension>
  void visit(std::size_t cell, unsigned lowerFaces, const CellCorners& values) {
    for (const auto& chain : cornerChains<dimension>()) {
      // The first corner has all the bits of the chain, so a bit that it lacks puts the whole
      // chain in that lower face. A chain from corner 5 lacks bit 1, and is visited only in cells
      // whose `lowerFaces` has it.
      if (!chain.belongsToCell(lowerFaces)) continue;
      auto t = solveChain(chain, values, target);
      if (!acceptParameters(t)) continue;
      const Vector3 output = chain.pointAt(values, t);
      const double distance = vec3Distance(output, target);
      if (distance < best.distance) best = {inputOfChainPoint(grid, cell, chain, t), output, distance};
    }
  }
};

std::vector<Vector3> valuesOfNodes(const CblDataInterpolator<3>& interpolator) {
  std::vector<Vector3> values(interpolator.grid().nodeCount());
  for (std::size_t node = 0; node < values.size(); ++node) values[node] = interpolator.value(node);
  return values;
}

GridBox<3> boxAroundPoints(std::span<const Vector3> points) {
  auto box = GridBox<3>::around(points.front());
  for (const Vector3& point : points) box.include(point);
  return box;
}

}  // namespace

// Members are initialized in the order of their declaration, so `forward_` must stay ahead of
// `nodes_`, which is made from its values.
ReverseLookup::ReverseLookup(CblDataInterpolator<3> forward, const GridBox<3>& expected)
    : forward_(std::move(forward)), nodes_(valuesOfNodes(forward_)) {
  GridBox<3> range = boxAroundPoints(valuesOfNodes(forward_));
  // Taken before `expected` widens the range, so that the limit in `nearestOrExact` depends only
  // on outputs that the nodes have.
  outputDiagonal_ = vec3Distance(range.low, range.high);
  range.include(expected.low);
  range.include(expected.high);
  // A tenth is added at each end: a range from 0 to 100 gets a grid from -10 to 110.
  const Vector3 margin = 0.1 * (range.high - range.low);
  const RegularGrid<3>& grid = forward_.grid();
  outputGrid_ = {{range.low - margin, range.high + margin}, grid.nodesPerSide + 2};
  cellLists_.resize(outputGrid_.nodeCount());

  // A cell goes by its lowest node, so the last node along an axis starts none.
  for (std::size_t node = 0; node < grid.nodeCount(); ++node) {
    const auto isLast = [&](std::size_t axis) {
      return grid.coordinate(node, axis) + 1 == grid.nodesPerSide;
    };
    if (!isLast(0) && !isLast(1) && !isLast(2)) addCell(node);
  }
}

// Enters the cell in the list of each output cell that the box around its corner outputs touches.
// Its simplexes lie within that box, so a target that they contain finds the cell in its own list.
void ReverseLookup::addCell(std::size_t node) {
  const Corners corners = cornersOf(node);
  const GridBox<3> box = boxAroundPoints(corners);
  Cell cell{node, 0, vec3Lerp(box.low, box.high, 0.5), 0};
  // The small addition keeps rounding from shutting out a target that lies right on the farthest
  // corner.
  for (const Vector3& corner : corners)
    cell.radius = std::max(cell.radius, vec3Distance(corner, cell.centre) + 1e-10);

  // These are the output cells at opposite ends of the box, and the extents count the steps
  // between them. Extents of 1, 0 and 2 enter the cell in 2 * 1 * 3 = 6 lists.
  const std::size_t first = outputGrid_.locate(box.low).cell, last = outputGrid_.locate(box.high).cell;
  std::array<std::size_t, 3> extent;
  for (std::size_t axis = 0; axis < 3; ++axis) {
    if (forward_.grid().coordinate(node, axis) == 0) cell.lowerFaces |= 1U << axis;
    extent[axis] = outputGrid_.coordinate(last, axis) - outputGrid_.coordinate(first, axis);
  }
  for (std::size_t z = 0; z <= extent[2]; ++z) {
    for (std::size_t y = 0; y <= extent[1]; ++y) {
      const std::size_t row = first + y * outputGrid_.stride(1) + z * outputGrid_.stride(2);
      for (std::size_t x = 0; x <= extent[0]; ++x)
        cellLists_[row + x].push_back(std::uint32_t(cells_.size()));
    }
  }
  // This must follow the loops, which use the size before it as the index of this cell.
  cells_.push_back(cell);
}

ReverseLookup::Corners ReverseLookup::cornersOf(std::size_t node) const {
  Corners corners;
  for (std::size_t i = 0; i < corners.size(); ++i)
    corners[i] = forward_.value(node + forward_.grid().cornerOffset(i));
  return corners;
}

std::span<const std::uint32_t> ReverseLookup::cellsThatMayReach(const Vector3& output) const {
  return cellLists_[outputGrid_.locate(output).cell];
}

std::vector<Vector3> ReverseLookup::exactInputs(const Vector3& target, std::size_t most) const {
  std::vector<Vector3> inputs;
  for (const std::uint32_t index : cellsThatMayReach(target)) {
    const Cell& cell = cells_[index];
    // Spares the solving of six simplexes when the target is outside the sphere around the cell.
    if (vec3DistanceSquared(target, cell.centre) > cell.radius * cell.radius) continue;
    const Corners corners = cornersOf(cell.node);
    for (const auto& simplex : cornerChains<3>()) {
      auto t = solveChain(simplex, corners, target);
      if (!acceptParameters(t)) continue;
      const Vector3 input = inputOfChainPoint(forward_.grid(), cell.node, simplex, t);
      // A target on a face is found in the simplexes on both sides of it.
      const auto isSame = [&](const Vector3& known) { return vec3Distance(known, input) < 4e-10; };
      if (std::ranges::none_of(inputs, isSame)) inputs.push_back(input);
      // The search stops at the first inputs found, in the order of the lists, so with a small
      // `most` a caller can't count on getting a particular one.
      if (inputs.size() == most) return inputs;
    }
  }
  return inputs;
}

std::optional<ReverseLookup::Nearest> ReverseLookup::nearestOnFaces(const Vector3& target) const {
  // A NaN would make gaps that can't be put in order, which the sort below needs.
  if (!vec3IsFinite(target)) return std::nullopt;
  std::vector<std::pair<double, std::uint32_t>> byGap;
  // The list is taken at the node's output because the target itself may lie where no cell is
  // listed. The gap is the least distance that anything in the cell can have: a centre 10 away
  // with a radius of 4 leaves 6, and a target inside the sphere has 0.
  for (const std::uint32_t index : cellsThatMayReach(nodes_.nearestTo(target)))
    byGap.emplace_back(std::max(vec3Distance(target, cells_[index].centre) - cells_[index].radius, 0.0),
                       index);
  std::ranges::sort(byGap);

  NearestChainPoint search{forward_.grid(), target};
  for (const auto& [gap, index] : byGap) {
    // The gaps ascend, so no later cell can hold a nearer point either.
    if (gap >= search.best.distance) break;
    const Cell& cell = cells_[index];
    const Corners corners = cornersOf(cell.node);
    // Corner 7 belongs to every cell, so there is a distance to beat before edges and faces are
    // solved. The insides of the simplexes are left out, so a target within them gets a point on a
    // face.
    search.visit<0>(cell.node, cell.lowerFaces, corners);
    search.visit<1>(cell.node, cell.lowerFaces, corners);
    search.visit<2>(cell.node, cell.lowerFaces, corners);
  }
  return std::isfinite(search.best.distance) ? std::optional(search.best) : std::nullopt;
}

std::optional<ReverseLookup::Nearest> ReverseLookup::nearestOrExact(const Vector3& target) const {
  const auto nearest = nearestOnFaces(target);
  // With a diagonal of 200, only a target less than 0.4 from its nearest point is looked up again.
  // An exact answer then has the target itself as output.
  if (!nearest || nearest->distance >= 0.002 * outputDiagonal_) return nearest;
  const std::vector<Vector3> exact = exactInputs(target, 1);
  return exact.empty() ? nearest : Nearest{exact.front(), target, 0};
}
