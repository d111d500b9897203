/*
 * Builds and solves the least-squares equations for the node values of a grid. addCurvature() and
 * addPoint() fill one equation per node, in either order, and solve() then works on a padded copy
 * of the start values. Small grids go to conjugate gradients, larger ones to relaxation sweeps.
 * Both take the neighbours' part from sumOfNeighbours() and stop at the same limit, relative to
 * the right side.
 */
#include "qtdialogs/profiling/interpolator/grid_equations.h"

#include <cmath>
#include <numeric>

namespace {

constexpr double fitTolerance = 0.00001;

double sumOfProducts(const std::vector<double>& a, const double* b) {
  return std::inner_product(a.begin(), a.end(), b, 0.0);
}

double lengthOfValues(const std::vector<double>& values) {
  return std::sqrt(sumOfProducts(values, values.data()));
}

}  // namespace

// The padding is two layers of the slowest axis at each end: 50 zeros around the 125 values of a
// grid with 5 nodes per side in three dimensions. Indices up to two steps outside the grid
// therefore stay within the vector. Along faster axes such an index may meet a real node of
// another row, but its factor is 0 then.
template <std::size_t dimensions>
class GridEquations<dimensions>::PaddedValues {
 public:
  explicit PaddedValues(const RegularGrid<dimensions>& grid)
      : padding_(2 * grid.stride(dimensions - 1)), values_(grid.nodeCount() + 2 * padding_) {}

  double* data() { return values_.data() + padding_; }
  const double* data() const { return values_.data() + padding_; }

 private:
  std::size_t padding_;
  std::vector<double> values_;
};

template <std::size_t dimensions>
GridEquations<dimensions>::GridEquations(const RegularGrid<dimensions>& grid)
    : grid_(grid), equations_(grid.nodeCount()) {}

// Overwrites the axis terms but adds to the diagonal, so it is meant for one call per object.
template <std::size_t dimensions>
void GridEquations<dimensions>::addCurvature(double weight) {
  for (std::size_t node = 0; node < equations_.size(); ++node) {
    for (std::size_t axis = 0; axis < dimensions; ++axis) {
      // A node is the last, the middle or the first of up to three second differences.
      const std::size_t at = grid_.coordinate(node, axis), left = grid_.nodesPerSide - 1 - at;
      const double last = at >= 2 ? weight : 0, middle = at >= 1 && left >= 1 ? weight : 0;
      const double first = left >= 2 ? weight : 0;
      // Half the derivative of (a - 2b + c)² gives a node the factors 1, -2, 1 as an end and -2,
      // 4, -2 as the middle. Inside the grid they add up to 1, -4, 6, -4, 1 times the weight; at
      // the first node just 1, -2, 1 remain.
      equations_[node].diagonal += last + 4 * middle + first;
      equations_[node].axes[axis] = {last, -2 * (last + middle), -2 * (middle + first), first};
    }
  }
}

template <std::size_t dimensions>
void GridEquations<dimensions>::addPoint(const GridPoint<dimensions>& input, double value, double weight) {
  const auto place = grid_.locate(input);
  const auto shares = cornerWeights(place.fractions);
  // Each corner gets its row of weight * (sum of shares * values - value)². In one dimension, with
  // fraction 0.25, value 8 and weight 1, the shares are 0.75 and 0.25. The lower node gets 6 on
  // the right side, 0.5625 on the diagonal and 0.1875 for its neighbour.
  for (std::size_t corner = 0; corner < shares.size(); ++corner) {
    Equation& equation = equations_[place.cell + grid_.cornerOffset(corner)];
    const double pull = weight * shares[corner];
    equation.rightSide += pull * value;
    equation.diagonal += pull * shares[corner];
    for (std::size_t other = 0; other < shares.size(); ++other) {
      // A point on a node or face gives some corners no share; leaving those out keeps the lists
      // short.
      if (other == corner || pull * shares[other] == 0) continue;
      const std::size_t node = place.cell + grid_.cornerOffset(other);
      // Points in the same or adjoining cells share terms. A node has at most 26 such partners in
      // three dimensions, so a linear search will do.
      auto term = std::ranges::find(equation.pointTerms, node, &PointTerm::node);
      if (term == equation.pointTerms.end()) term = equation.pointTerms.insert(term, {node, 0});
      term->factor += pull * shares[other];
    }
  }
}

// `start` needs one value for each node, and the result has its length. The small grids are solved
// without a call of `onSweep`.
template <std::size_t dimensions>
std::vector<double> GridEquations<dimensions>::solve(const std::vector<double>& start,
                                                     const std::function<void()>& onSweep) const {
  PaddedValues values(grid_);
  std::ranges::copy(start, values.data());
  if (grid_.nodesPerSide <= 4) {
    solveByConjugateGradients(values);
  } else {
    solveByRelaxation(values, onSweep);
  }
  return {values.data(), values.data() + start.size()};
}

// Leaves out the node's own diagonal term, which multiply() adds and the relaxation divides by.
template <std::size_t dimensions>
inline double GridEquations<dimensions>::sumOfNeighbours(std::size_t node, const double* values) const {
  const Equation& equation = equations_[node];
  double sum = 0;
  for (const PointTerm& term : equation.pointTerms) sum += term.factor * values[term.node];
  // The node before this one comes last, because a sweep has only just computed it.
  const double* here = values + node;
  for (std::size_t axis = dimensions; axis-- > 0;) {
    const AxisTerms& terms = equation.axes[axis];
    const auto step = std::ptrdiff_t(grid_.stride(axis));
    sum += terms.twoBehind * here[2 * step] + terms.behind * here[step] + terms.twoBefore * here[-2 * step];
    sum += terms.before * here[-step];
  }
  return sum;
}

template <std::size_t dimensions>
std::vector<double> GridEquations<dimensions>::multiply(const PaddedValues& values) const {
  std::vector<double> sides(equations_.size());
  for (std::size_t node = 0; node < sides.size(); ++node)
    sides[node] = sumOfNeighbours(node, values.data()) + equations_[node].diagonal * values.data()[node];
  return sides;
}

template <std::size_t dimensions>
std::vector<double> GridEquations<dimensions>::residuals(const PaddedValues& values) const {
  std::vector<double> rests = multiply(values);
  for (std::size_t node = 0; node < rests.size(); ++node)
    rests[node] = equations_[node].rightSide - rests[node];
  return rests;
}

template <std::size_t dimensions>
double GridEquations<dimensions>::rightSideNorm() const {
  double sum = 0;
  for (const Equation& equation : equations_) sum += equation.rightSide * equation.rightSide;
  // The lower bound keeps the limit above zero when all right sides are 0.
  return std::max(std::sqrt(sum), 0.0001);
}

template <std::size_t dimensions>
void GridEquations<dimensions>::solveByConjugateGradients(PaddedValues& values) const {
  const std::size_t count = equations_.size();
  const double enough = fitTolerance * rightSideNorm();
  std::vector<double> rests = residuals(values), scaled(count);
  PaddedValues direction(grid_);
  double earlierSize = 1;
  // Without rounding errors, as many rounds as unknowns would be enough; the factor 10 leaves room
  // for them.
  for (std::size_t round = 0; round < 10 * count && lengthOfValues(rests) > enough; ++round) {
    // Dividing by the diagonal evens out nodes with many points and nodes with none. It needs a
    // diagonal other than 0, which the curvature provides.
    for (std::size_t i = 0; i < count; ++i) scaled[i] = rests[i] / equations_[i].diagonal;
    const double size = sumOfProducts(scaled, rests.data());
    for (std::size_t i = 0; i < count; ++i)
      direction.data()[i] = scaled[i] + size / earlierSize * direction.data()[i];
    earlierSize = size;

    const std::vector<double> effect = multiply(direction);
    const double curvature = sumOfProducts(effect, direction.data());
    const double length = curvature != 0 ? size / curvature : 0.5;
    for (std::size_t i = 0; i < count; ++i) {
      values.data()[i] += length * direction.data()[i];
      // Carrying the residuals along saves a second multiplication per round.
      rests[i] -= length * effect[i];
    }
  }
}

template <std::size_t dimensions>
void GridEquations<dimensions>::solveByRelaxation(PaddedValues& values,
                                                  const std::function<void()>& onSweep) const {
  const double enough = fitTolerance * rightSideNorm();
  double overRelaxation = 1, error = lengthOfValues(residuals(values));
  double* const x = values.data();
  for (int sweep = 0; sweep < 500; ++sweep) {
    onSweep();
    for (std::size_t node = 0; node < equations_.size(); ++node) {
      const Equation& equation = equations_[node];
      const double gain = overRelaxation / equation.diagonal;
      // The values are replaced in place, so the nodes before this one already count with their
      // new values. With a factor of 1 the node's equation is met exactly for the moment.
      x[node] = (1 - overRelaxation) * x[node] + gain * (equation.rightSide - sumOfNeighbours(node, x));
    }
    const double previous = error;
    error = lengthOfValues(residuals(values));
    const double rate = error / previous;
    // Slow progress makes the next sweep overshoot: a rate of 0.91 gives 1.3. As the rate is below
    // 1, the factor stays under 1.43 and so below 2, where relaxation would stop converging.
    if (rate > 0.7 && rate < 1) overRelaxation = rate / 0.7;
    // The negated comparison also ends the loop for NaN. A rate just under 1 means that further
    // sweeps gain little, while an error that grew gets another sweep.
    if (!(error >= enough) || (rate > 0.98 && rate <= 1)) break;
  }
}

// The templates are defined in this file, so another number of dimensions needs its own line here.
template class GridEquations<1>;
template class GridEquations<3>;
