// Times of the corrections for a million pixels of 3 x 16 bits, on one thread and on all.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdint>
#include <vector>

#include "bench/threads.h"
#include "settings/frames/frame_defaults.h"
#include "sharpen/band_sharpener.h"
#include "sharpen/noise_filter.h"
#include "tonal/tone_tables.h"

namespace {

constexpr int width = 6000, height = 4000, channels = 3;
constexpr int bandRows = 27;  // a million bytes

const std::vector<std::uint16_t>& picture() {
  static const std::vector<std::uint16_t> samples = [] {
    std::vector<std::uint16_t> noise(std::size_t(width) * height * channels);
    std::uint32_t value = 1;
    for (std::size_t i = 0; i < noise.size(); ++i) {
      value = value * 1664525 + 1013904223;
      noise[i] = std::uint16_t(i / 500 % 60000 + (value >> 20));
    }
    return noise;
  }();
  return samples;
}

ImageView<const std::uint16_t> band(int firstRow, int rows) {
  return ImageView<const std::uint16_t>(picture().data(), height, width, channels).band(firstRow, rows);
}

template <class Work>
void measure(benchmark::State& state, double pixels, const Work& work) {
  const tbb::global_control threads = chosenThreads(state);
  for (auto _ : state) work();
  countPixels(state, pixels);
}

FrameSettings newFrame() {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, false);
  return frame;
}

void sharpen(benchmark::State& state, EblFilterMode mode, int radius) {
  FrameSettings frame = newFrame();
  frame.filterMode = mode;
  frame.usmRadiusClass = std::uint8_t(radius - 1);
  const SharpenSettings settings(frame, false);
  std::vector<std::uint16_t> output(std::size_t(bandRows + radius) * width * channels);
  measure(state, double(width) * height, [&] {
    BandSharpener<std::uint16_t> sharpener(settings, width, BandColor::rgb);
    for (int y = 0; y < height; y += bandRows) {
      const int rows = std::min(bandRows, height - y);
      sharpener.sharpenBand(band(y, rows), {output.data(), rows + radius, width, channels},
                            y + rows == height);
    }
  });
}

void reduceNoise(benchmark::State& state) {
  constexpr int rows = 100, context = 20;
  const auto keep = [](ImageView<float>) {};
  std::vector<std::uint16_t> output(std::size_t(rows) * width * channels);
  measure(state, double(width) * rows, [&] {
    filterBlockTwoStage16(band(0, rows + 2 * context), context, {output.data(), rows, width, channels},
                          SampleLayout::linePlanar, {.chromaAmount = 50, .lightnessAmount = 50},
                          {keep, keep});
  });
}

/// All that a moved slider asks for.
void toneTables(benchmark::State& state) {
  FrameSettings frame = newFrame();
  for (ChannelCurveBlock& block : frame.toneBlocks) {
    block.contrast = 20;
    block.shadow = 10;
  }
  const ToneConditions conditions;
  for (auto _ : state)
    for (int channel = 0; channel < 4; ++channel)
      benchmark::DoNotOptimize(buildToneCurve16(channel, frame, conditions));
}

using enum EblFilterMode;

#define BL_BENCH(function) \
  function->ArgName("threads")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond)->UseRealTime()

BL_BENCH(BENCHMARK_CAPTURE(sharpen, unsharp_mask_3x3, unsharpMask, 1));
BL_BENCH(BENCHMARK_CAPTURE(sharpen, unsharp_mask_5x5, unsharpMask, 2));
BL_BENCH(BENCHMARK_CAPTURE(sharpen, unsharp_mask_7x7, unsharpMask, 3));
BL_BENCH(BENCHMARK_CAPTURE(sharpen, grain_removal, tolx, 3));
BL_BENCH(BENCHMARK(reduceNoise));
BENCHMARK(toneTables)->Unit(benchmark::kMillisecond);

}  // namespace
