#pragma once

#include <cstdint>
#include <span>

/// Mean of the two middle values, rounded half away from zero; 0 without values.
std::int32_t medianOfInts(std::span<const std::int32_t> values);

/// The value at `index` in ascending order; 0 when there is none.
double kthSmallestDouble(std::span<const double> values, int index);

/// The upper of the two middle values; 0 without values.
inline double median(std::span<const double> values) {
  return kthSmallestDouble(values, int(values.size() / 2));
}
