#include "imaging/numbers/fixed_point.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double one = 65536;

std::int32_t roundToInt32(double value) {
  using Limits = std::numeric_limits<std::int32_t>;
  return std::int32_t(std::clamp(std::floor(value + 0.5), double(Limits::min()), double(Limits::max())));
}

}  // namespace

std::int32_t doubleToFixed(double value) {
  return roundToInt32(value * one);
}
