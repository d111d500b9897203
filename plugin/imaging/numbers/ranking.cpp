#include "imaging/numbers/ranking.h"

#include <algorithm>
#include <vector>

std::int32_t medianOfInts(std::span<const std::int32_t> values) {
  if (values.empty()) return 0;
  std::vector<std::int32_t> sorted(values.begin(), values.end());
  std::ranges::sort(sorted);
  const std::int64_t sum = std::int64_t(sorted[sorted.size() / 2]) + sorted[(sorted.size() - 1) / 2];
  return std::int32_t((sum + (sum < 0 ? -1 : 1)) / 2);
}

double kthSmallestDouble(std::span<const double> values, int index) {
  if (index < 0 || std::size_t(index) >= values.size()) return 0;
  std::vector<double> sorted(values.begin(), values.end());
  std::ranges::nth_element(sorted, sorted.begin() + index);
  return sorted[std::size_t(index)];
}
