#pragma once

#include <cstddef>
#include <vector>

/// Has the system hand out a large block of fresh memory now, on all processors and in large pages where it
/// can. Some of its bytes are set to 0.
void claimPages(void* memory, std::size_t bytes);

/// Zeros for a picture. Touching fresh memory in small pages takes longer than most work on its pixels.
template <class Sample>
std::vector<Sample> zeroedSamples(std::size_t count) {
  std::vector<Sample> samples;
  samples.reserve(count);
  claimPages(samples.data(), count * sizeof(Sample));
  samples.resize(count);
  return samples;
}
