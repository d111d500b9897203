#pragma once

#include <cstddef>
#include <vector>

/// Asks the system to give memory that is still untouched in large pages, where it is large enough for any.
void preferLargePages(void* memory, std::size_t bytes);

/// Zeros for a picture. Touching fresh memory in small pages takes longer than most work on its pixels.
template <class Sample>
std::vector<Sample> zeroedSamples(std::size_t count) {
  std::vector<Sample> samples;
  samples.reserve(count);
  preferLargePages(samples.data(), count * sizeof(Sample));
  samples.resize(count);
  return samples;
}
