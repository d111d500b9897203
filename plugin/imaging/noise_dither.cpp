#include "imaging/noise_dither.h"

#include <random>

CblNoiseDitherTable::CblNoiseDitherTable(int inputLevels, int subLevelBits)
    : shift_(subLevelBits),
      table_(std::size_t(inputLevels) << subLevelBits),
      noise_(std::size_t(16) << subLevelBits) {
  std::minstd_rand random;  // the same noise each time, so that a repeated preview doesn't flicker
  std::uniform_int_distribution<std::uint32_t> subLevel(0, (1u << subLevelBits) - 1);
  for (std::uint32_t& noise : noise_) noise = subLevel(random);
}

void CblNoiseDitherTable::apply(std::uint8_t* samples, int count, int step) {
  for (int i = 0; i < count; ++i, samples += step) {
    noiseIndex_ = (noiseIndex_ + 1) % noise_.size();
    *samples = table_[(std::size_t(*samples) << shift_) | noise_[noiseIndex_]];
  }
}
