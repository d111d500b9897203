#pragma once

#include <cstdint>

/// A sample of 16 bits in either depth, rounded.
template <class Sample>
Sample toDepth(std::uint16_t sample) {
  if constexpr (sizeof(Sample) == 1)
    return Sample((sample * 255U + 32895U) >> 16);  // sample / 257
  else
    return sample;
}
