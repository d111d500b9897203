#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Maps samples through a table with finer steps than its output has, and picks the step in between at
/// random, so that slow gradients show no bands.
class CblNoiseDitherTable {
 public:
  CblNoiseDitherTable(int inputLevels, int subLevelBits);

  /// Entry (value << subLevelBits) + step is the output for that value and step; the owner fills it.
  std::span<std::uint8_t> table() { return table_; }

  /// Maps `count` samples that lie `step` bytes apart, in place.
  void apply(std::uint8_t* samples, int count, int step);

 private:
  int shift_;
  std::vector<std::uint8_t> table_;
  std::vector<std::uint32_t> noise_;
  std::size_t noiseIndex_ = 0;
};
