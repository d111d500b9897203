#pragma once

#include <benchmark/benchmark.h>
#include <oneapi/tbb/global_control.h>
#include <oneapi/tbb/info.h>

/// Limits the work to as many threads as the benchmark's argument says, for as long as the result lives; 0
/// means all.
inline tbb::global_control chosenThreads(const benchmark::State& state) {
  const auto threads = std::size_t(state.range(0) > 0 ? state.range(0) : tbb::info::default_concurrency());
  return {tbb::global_control::max_allowed_parallelism, threads};
}

/// Shows the seconds for a million pixels.
inline void countPixels(benchmark::State& state, double pixels) {
  using benchmark::Counter;
  state.counters["s/Mpx"] = Counter(pixels / 1e6, Counter::kIsIterationInvariantRate | Counter::kInvert);
}
