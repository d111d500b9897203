/*
 * Reads a smoothing weight from a table of point densities and noise levels, with logarithmic axes
 * for both. `optimumSmoothing` first reduces each row to its value at the given noise, then
 * interpolates between the rows, and raises ten to the result.
 */
#include "qtdialogs/profiling/interpolator/optimum_smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "imaging/numbers/curve_points.h"

namespace {

constexpr std::array noiseLevels{0.0001, 0.0025, 0.005, 0.0125, 0.025, 0.05};

struct SmoothingRow {
  double pointsPerSide;
  std::array<double, noiseLevels.size()> powersOfTen;
};

constexpr SmoothingRow forOneInput[] = {
    {5, {-3.7, -3.7, -3.7, -3.7, -3.6, -3.3}},   {10, {-5.1, -5.1, -4.9, -4.3, -3.8, -3.2}},
    {20, {-7.0, -6.2, -5.5, -4.7, -4.0, -3.2}},  {50, {-7.0, -6.1, -5.5, -4.7, -4.2, -3.5}},
    {100, {-7.0, -6.1, -5.5, -4.7, -4.1, -3.4}}, {200, {-7.0, -5.9, -5.4, -4.7, -4.1, -3.4}}};

constexpr SmoothingRow forThreeInputs[] = {
    {2.92, {-3.7, -3.7, -3.6, -2.4, -1.9, -1.2}}, {3.68, {-3.7, -3.7, -3.7, -3.5, -1.9, -1.1}},
    {4.22, {-4.0, -3.9, -3.8, -2.4, -1.9, -1.1}}, {5, {-4.1, -4.1, -4.0, -2.6, -2.0, -1.2}},
    {6.3, {-4.3, -4.1, -4.0, -2.6, -2.0, -1.4}},  {7.94, {-4.3, -4.1, -4.0, -2.5, -1.9, -1.3}},
    {10, {-4.8, -4.7, -3.8, -2.3, -1.8, -1.2}},   {12.6, {-4.6, -4.5, -3.3, -2.2, -1.7, -1.2}},
    {20, {-5.0, -3.4, -2.7, -2.0, -1.5, -1.1}},   {50, {-4.5, -2.5, -2.1, -1.6, -1.2, -0.9}}};

/// Interpolates over the logarithm of x, and keeps the values at the ends beyond them.
double onLogarithmicAxis(CurvePoints curve, double x) {
  // The limits come before the logarithm, so a noise of zero counts as 0.0001 and doesn't become
  // minus infinity.
  const double inside = std::clamp(x, curve.xs.front(), curve.xs.back());
  for (double& each : curve.xs) each = std::log(each);
  return interpolateCurvePoints(curve, std::log(inside));
}

}  // namespace

double optimumSmoothing(std::size_t inputs, std::size_t pointCount, double noise) {
  using Rows = std::span<const SmoothingRow>;
  CurvePoints byDensity;
  // Any number of inputs other than 1 is looked up in the table for three.
  for (const auto& [pointsPerSide, powers] : inputs == 1 ? Rows(forOneInput) : Rows(forThreeInputs)) {
    byDensity.xs.push_back(pointsPerSide);
    byDensity.ys.push_back(
        onLogarithmicAxis({{noiseLevels.begin(), noiseLevels.end()}, {powers.begin(), powers.end()}}, noise));
  }
  // The density is a root of the count: 1000 points with three inputs are 10 per side. At a noise
  // of 0.005 that row has -3.8, which gives a weight of about 0.00016.
  return std::pow(10, onLogarithmicAxis(byDensity, std::pow(double(pointCount), 1 / double(inputs))));
}
