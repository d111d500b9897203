// Turning, scaling and converting a picture of 6000 x 4000 pixels of 3 x 16 bits in memory.

#include <benchmark/benchmark.h>

#include <cstdint>
#include <vector>

#include "imaging/resampling/free_rotation.h"
#include "imaging/resampling/line_resampler.h"
#include "imaging/resampling/orient_rows.h"
#include "imaging/sample_kernels.h"
#include "imaging/statistics/channel_statistics.h"

namespace {

// Times imaging functions with Google Benchmark, all on one source picture of noise that `source`
// makes at its first use. Each benchmark function allocates its output before the timed loop and
// reuses it in every round. The registrations at the end pass in the layouts, scales and
// orientations to compare. A picture of this size has 72 million samples and takes 144 MB.
constexpr int width = 6000, height = 4000, channels = 3;

/// A picture with 16 bits for each sample.
struct Picture {
  Picture(int pictureWidth, int pictureHeight)
      : samples(std::size_t(pictureWidth) * std::size_t(pictureHeight) * channels),
        view(samples.data(), pictureHeight, pictureWidth, channels) {}

  // Must stay above `view`: members are initialised in the order of their declaration, and the
  // view takes the address of this storage.
  std::vector<std::uint16_t> samples;
  ImageView<std::uint16_t> view;
};

const Picture& source() {
  static const Picture picture = [] {
    Picture noise(width, height);
    // The fixed start gives the same noise in each run. The product wraps at 32 bits and the upper
    // 16 are kept, so the first sample is 1,015,568,748 >> 16 = 15,496.
    std::uint32_t value = 1;
    for (std::uint16_t& sample : noise.samples)
      sample = std::uint16_t((value = value * 1664525 + 1013904223) >> 16);
    // A move hands over the vector's buffer, so the view stays valid. A copied `Picture` would
    // have a view of the other one's samples.
    return noise;
  }();
  return picture;
}

void orient(benchmark::State& state, const OrientationEntry& steps, SampleLayout layout) {
  // A quarter turn exchanges the sides, so its output is 4000 x 6000.
  Picture output(steps.turn ? height : width, steps.turn ? width : height);
  for (auto _ : state) orientImageRows(source().view, output.view, steps, layout);
}

void resample(benchmark::State& state, double scale, bool weighted) {
  constexpr int chunkLines = 100;
  Picture output(int(width * scale), int(height * scale));
  for (auto _ : state) {
    // Made anew in each round, so its setup is part of the time.
    LineResampler<std::uint16_t> resampler(
        {width, height, output.view.width, output.view.rows, channels, weighted, 0});
    int written = 0;
    for (int line = 0; line < height; line += chunkLines) {
      // The returned count of finished lines tells where the next band of output begins, since 100
      // lines in don't give 100 lines out. At a scale of 0.5 the 40 bands must add up to 2,000
      // lines, or the check below reports an error.
      written += resampler.resample(source().view.band(line, chunkLines),
                                    output.view.band(written, output.view.rows - written));
    }
    if (written != output.view.rows) state.SkipWithError("lines are missing");
  }
}

void rotate(benchmark::State& state, SampleLayout layout) {
  Picture output(width, height);
  RotatedBlock block;
  block.target = {0, 0, width, height};
  block.centre = {width / 2, height / 2};
  block.radians = 0.1f;
  for (auto _ : state) resampleRotated(source().view, output.view, block, layout);
}

void matrix(benchmark::State& state, SampleLayout layout) {
  Picture output(width, height);
  // Each three coefficients in a row sum to 1, as in 1.4 - 0.3 - 0.1. Values above 1 and below 0
  // push some of the noise out of the 16-bit range, so the clamping has work to do.
  const Matrix3 colors{1.4, -0.3, -0.1, -0.2, 1.3, -0.1, 0, -0.4, 1.4};
  for (auto _ : state) applyClampedMatrix<std::uint16_t>(colors, source().view, output.view, layout);
}

void statistics(benchmark::State& state, std::uint16_t reference) {
  ChannelStatisticsOptions options;
  options.reference = {reference, reference, reference};
  for (auto _ : state) {
    // Nothing else uses the result, so without this the compiler might drop the calculation.
    benchmark::DoNotOptimize(channelStatistics16(source().view, SampleLayout::interleaved, options));
  }
}

constexpr auto interleaved = SampleLayout::interleaved, planar = SampleLayout::linePlanar;
const auto orientationOf = [](int flipX, int turns) { return orientationEntry(flipX, 0, turns); };

// `BENCHMARK_CAPTURE` puts the arguments into a lambda without captures, so they can only use
// constants and names of namespace scope. A benchmark is listed as function/name, which is why
// `interleaved` can serve both `rotate` and `matrix`. Real time is wall time, whichever threads do
// the work.
#define BL_BENCH(name, function, ...) \
  BENCHMARK_CAPTURE(function, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()

BL_BENCH(mirror, orient, orientationOf(1, 0), interleaved);
BL_BENCH(mirror_planar, orient, orientationOf(1, 0), planar);
BL_BENCH(quarter_turn, orient, orientationOf(0, 1), interleaved);
BL_BENCH(quarter_turn_planar, orient, orientationOf(0, 1), planar);
BL_BENCH(half_weighted, resample, 0.5, true);
BL_BENCH(half_linear, resample, 0.5, false);
BL_BENCH(larger_weighted, resample, 1.5, true);
BL_BENCH(interleaved, rotate, interleaved);
BL_BENCH(planar, rotate, planar);
BL_BENCH(interleaved, matrix, interleaved);
BL_BENCH(planar, matrix, planar);
BL_BENCH(all_pixels, statistics, 0);
BL_BENCH(neutral_pixels, statistics, 30000);

}  // namespace
