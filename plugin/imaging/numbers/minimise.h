#pragma once

#include <functional>

#include "imaging/numbers/small_matrix.h"

struct SearchPoint {
  Vector3 point;
  double value;
};

/// Searches the nearest minimum of `cost` by Powell's method, with first steps of 1 along the axes. It stops
/// when a pass gains less than `tolerance` of the value, or after `iterations` - 1 passes.
SearchPoint powellMinimise(const std::function<double(const Vector3&)>& cost, const Vector3& start,
                           double tolerance, int iterations);
