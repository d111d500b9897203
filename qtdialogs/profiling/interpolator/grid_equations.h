#pragma once

#include <functional>
#include <vector>

#include "qtdialogs/profiling/interpolator/data_interpolator.h"

/// The shares that the corners of a cell have in a point of it, by multilinear interpolation.
template <std::size_t dimensions>
std::array<double, 1 << dimensions> cornerWeights(const GridPoint<dimensions>& fractions) {
  std::array<double, 1 << dimensions> weights{1};
  for (std::size_t i = 0, known = 1; i < dimensions; ++i, known *= 2) {
    for (std::size_t corner = 0; corner < known; ++corner) {
      weights[corner + known] = weights[corner] * fractions[i];
      weights[corner] *= 1 - fractions[i];
    }
  }
  return weights;
}

/// The normal equations of one output on one level of a fit, with an unknown for each node.
///
/// Curvature ties every node to two neighbours each way along each axis. A point ties the corners of its
/// cell, and most cells have none, so those terms are listed apart.
template <std::size_t dimensions>
class GridEquations {
 public:
  explicit GridEquations(const RegularGrid<dimensions>& grid);

  /// Makes the square of every second difference cost `weight`.
  void addCurvature(double weight);
  /// Makes the square of the misfit at `input` cost `weight`.
  void addPoint(const GridPoint<dimensions>& input, double value, double weight);

  /// Improves `start` until it fits or hardly gets better. `onSweep` may end that by throwing.
  std::vector<double> solve(const std::vector<double>& start, const std::function<void()>& onSweep) const;

 private:
  /// A value for each node, with zeros before and behind so that every node has all its neighbours.
  class PaddedValues;
  /// What a node's equation takes of the nodes one and two steps before and behind it along one axis.
  struct AxisTerms {
    double twoBefore = 0, before = 0, behind = 0, twoBehind = 0;
  };
  struct PointTerm {
    std::size_t node;
    double factor;
  };
  struct Equation {
    std::array<AxisTerms, dimensions> axes;
    std::vector<PointTerm> pointTerms;
    double diagonal = 0, rightSide = 0;
  };

  double sumOfNeighbours(std::size_t node, const double* values) const;
  /// The left side of each equation.
  std::vector<double> multiply(const PaddedValues& values) const;
  std::vector<double> residuals(const PaddedValues& values) const;
  double rightSideNorm() const;
  void solveByConjugateGradients(PaddedValues& values) const;
  void solveByRelaxation(PaddedValues& values, const std::function<void()>& onSweep) const;

  RegularGrid<dimensions> grid_;
  std::vector<Equation> equations_;
};
