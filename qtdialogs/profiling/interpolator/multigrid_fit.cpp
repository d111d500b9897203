/*
 * Fits a smooth grid function to scattered, weighted points, from coarse to fine. Each output is
 * solved by itself: a flat surface at the mean starts the coarsest level, and each finer one
 * starts from the interpolated result of the level before. That way the broad shape is settled
 * while there are few unknowns, and the sweeps on fine grids have only details left to add.
 */
#include "qtdialogs/profiling/interpolator/multigrid_fit.h"

#include <cmath>

#include "qtdialogs/profiling/interpolator/grid_equations.h"
#include "qtdialogs/profiling/interpolator/optimum_smoothing.h"

namespace {

/// The nodes per side of each level: from 4, about twice as many each time.
std::vector<std::size_t> levelSizes(std::size_t finest) {
  const double growth = std::log(double(finest) / 4);
  // Rounds the number of doublings. For 33 nodes it is 3, and equal factors of about 2.02 give the
  // sizes 4, 8, 16 and 33.
  const int steps = int(growth / std::log(2.0) + 0.5);
  std::vector<std::size_t> sizes;
  for (int i = 0; i <= steps; ++i) {
    const auto size = std::size_t(4 * std::exp(growth * i / steps) + 0.5);
    // A size that reaches the finest or falls one short of it becomes the finest, so rounding
    // can't spoil the last level.
    sizes.push_back(size + 1 < finest ? size : finest);
  }
  return sizes;
}

// Both grids span the same box, so each fine node lies within a coarse cell and takes a
// multilinear mix of its corners.
template <std::size_t dimensions>
std::vector<double> initialiseFromCoarser(const RegularGrid<dimensions>& fine,
                                          const RegularGrid<dimensions>& coarse,
                                          const std::vector<double>& coarseValues) {
  std::vector<double> values(fine.nodeCount());
  for (std::size_t node = 0; node < values.size(); ++node) {
    const auto place = coarse.locate(fine.position(node));
    const auto weights = cornerWeights(place.fractions);
    for (std::size_t corner = 0; corner < weights.size(); ++corner)
      values[node] += weights[corner] * coarseValues[place.cell + coarse.cornerOffset(corner)];
  }
  return values;
}

template <std::size_t dimensions>
std::vector<double> fitOutput(const std::vector<FitPoint<dimensions>>& points,
                              const FitSettings<dimensions>& settings, std::size_t output,
                              const StepProgress& progress) {
  const double stiffness = settings.smoothing *
                           optimumSmoothing(dimensions, points.size(), settings.noise[output]) *
                           (settings.outputs.high[output] - settings.outputs.low[output]);
  double mean = 0;
  for (const auto& point : points) mean += point.output[output] / double(points.size());

  // Two nodes per side are the least that locate() can handle, and they suffice for a constant.
  RegularGrid<dimensions> coarser{settings.inputs, 2};
  std::vector<double> values(coarser.nodeCount(), mean);
  for (const std::size_t size : levelSizes(settings.nodesPerSide)) {
    const RegularGrid<dimensions> grid{settings.inputs, size};
    // Halving the distance of the nodes makes a second difference a quarter and its square a
    // sixteenth, which the fourth power below makes up for. The division offsets the growing
    // number of nodes.
    GridEquations<dimensions> equations(grid);
    // The factor makes the curvature of one surface cost the same on every level.
    equations.addCurvature(stiffness * std::pow(double(size - 1), 4) /
                           std::pow(double(size - 2), dimensions));
    for (const auto& point : points) equations.addPoint(point.input, point.output[output], point.weight);
    // `coarser` is still the previous level during the solving, so with 33 nodes the progress
    // reads 4/33, 8/33 and 16/33. The outputs are fitted in parallel, so calls may come from
    // several threads and not in rising order.
    values = equations.solve(initialiseFromCoarser(grid, coarser, values),
                             [&] { progress(double(coarser.nodesPerSide) / double(settings.nodesPerSide)); });
    coarser = grid;
  }
  return values;
}

}  // namespace

// Takes the settings by value because it widens their boxes. This must happen before any grid is
// made: locate() moves an outside point to the edge, where its value would pull at the wrong
// nodes.
template <std::size_t dimensions>
CblDataInterpolator<dimensions> fitWeighted(const std::vector<FitPoint<dimensions>>& points,
                                            FitSettings<dimensions> settings, const StepProgress& progress) {
  for (const auto& point : points) {
    settings.inputs.include(point.input);
    settings.outputs.include(point.output);
  }
  CblDataInterpolator<dimensions> fitted({settings.inputs, settings.nodesPerSide});
  parallelRows(int(dimensions), [&](int index) {
    const auto output = std::size_t(index);
    const std::vector<double> values = fitOutput(points, settings, output, progress);
    // The threads write to different elements of a node's array, so they need no lock. The
    // solution is found in double and stored as float.
    for (std::size_t node = 0; node < values.size(); ++node) fitted.setValue(node, output, values[node]);
  });
  progress(1);
  return fitted;
}

template CblDataInterpolator<1> fitWeighted(const std::vector<FitPoint<1>>&, FitSettings<1>,
                                            const StepProgress&);
template CblDataInterpolator<3> fitWeighted(const std::vector<FitPoint<3>>&, FitSettings<3>,
                                            const StepProgress&);
