#pragma once

#include <vector>

#include "qtdialogs/profiling/interpolator/data_interpolator.h"
#include "qtdialogs/profiling/step_progress.h"

template <std::size_t dimensions>
struct FitPoint {
  GridPoint<dimensions> input, output;
  double weight = 1;
};

template <std::size_t dimensions>
struct FitSettings {
  GridBox<dimensions> inputs, outputs;  ///< Both are widened to hold all points.
  std::size_t nodesPerSide;             ///< at least 9
  double smoothing;                     ///< a factor on `optimumSmoothing`
  GridPoint<dimensions> noise;          ///< of each output, as a share of its range
};

/// Finds the grid values that have the least sum of misfit at the points and of curvature. The outputs are
/// fitted side by side, each on ever finer grids. There must be points; `dimensions` is 1 or 3.
template <std::size_t dimensions>
CblDataInterpolator<dimensions> fitWeighted(const std::vector<FitPoint<dimensions>>& points,
                                            FitSettings<dimensions> settings, const StepProgress& progress);
