#pragma once

#include <span>
#include <vector>

#include "imaging/numbers/small_matrix.h"
#include "qtdialogs/profiling/interpolator/data_interpolator.h"

/// Finds the nearest of many points, through a tree of the boxes around ever smaller halves of them.
class NearestPointSearch {
 public:
  /// There must be at least one point.
  explicit NearestPointSearch(std::vector<Vector3> points);

  Vector3 nearestTo(const Vector3& target) const;

 private:
  struct Found;
  void split(std::size_t branch, std::span<Vector3> points);
  void search(std::size_t branch, std::span<const Vector3> points, const Vector3& target, Found& found) const;

  std::vector<Vector3> points_;
  std::vector<GridBox<3>> boxes_;  ///< The halves of branch n are 2n and 2n + 1; the root is 1.
};
