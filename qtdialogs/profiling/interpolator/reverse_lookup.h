#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "qtdialogs/profiling/interpolator/data_interpolator.h"
#include "qtdialogs/profiling/interpolator/nearest_point.h"

/// Finds the inputs at which an interpolator gives an output. It never changes, so any number of threads may
/// ask it.
class ReverseLookup {
 public:
  struct Nearest {
    Vector3 input, output;
    double distance;
  };

  /// `expected` is the range of outputs that the fit was made for.
  ReverseLookup(CblDataInterpolator<3> forward, const GridBox<3>& expected);

  /// Gives up to `most` inputs that give `target`, and none when it is out of reach.
  std::vector<Vector3> exactInputs(const Vector3& target, std::size_t most) const;
  /// The point nearest to `target` on the corners, edges and faces of the simplexes around the nearest node.
  std::optional<Nearest> nearestOnFaces(const Vector3& target) const;
  /// The same, but an exact answer takes the place of one that is very close.
  std::optional<Nearest> nearestOrExact(const Vector3& target) const;

 private:
  struct Cell {
    std::size_t node;
    unsigned lowerFaces;  ///< has a bit for each dimension in which no cell lies below
    Vector3 centre;       ///< of a sphere around the outputs of its corners
    double radius;
  };
  using Corners = std::array<Vector3, 8>;

  Corners cornersOf(std::size_t node) const;
  void addCell(std::size_t node);
  std::span<const std::uint32_t> cellsThatMayReach(const Vector3& output) const;

  CblDataInterpolator<3> forward_;
  NearestPointSearch nodes_;
  double outputDiagonal_;
  std::vector<Cell> cells_;
  RegularGrid<3> outputGrid_;
  std::vector<std::vector<std::uint32_t>> cellLists_;  ///< for each cell of `outputGrid_`
};
