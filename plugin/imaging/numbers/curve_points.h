#pragma once

#include <vector>

/// A curve through points; `xs` ascends and is as long as `ys`.
struct CurvePoints {
  std::vector<double> xs, ys;
  bool operator==(const CurvePoints&) const = default;
};

/// Straight lines between the points, and on beyond the first and the last. `x` itself with fewer than two
/// points.
double interpolateCurvePoints(const CurvePoints& points, double x);
