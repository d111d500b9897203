#include "imaging/numbers/curve_points.h"

#include <algorithm>
#include <cmath>

double interpolateCurvePoints(const CurvePoints& points, double x) {
  const auto& [xs, ys] = points;
  if (xs.size() < 2) return x;
  const auto firstNotBelow = std::lower_bound(xs.begin(), xs.end() - 1, x);
  const std::size_t i = firstNotBelow == xs.begin() ? 0 : std::size_t(firstNotBelow - xs.begin()) - 1;
  const double distance = xs[i + 1] - xs[i];
  const double slope = std::abs(distance) < 1e-10 ? 0 : (ys[i + 1] - ys[i]) / distance;
  return ys[i] + (x - xs[i]) * slope;
}
