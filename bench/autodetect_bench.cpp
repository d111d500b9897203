// The image automatic and the frame finder on a preview of a million pixels.

#include <benchmark/benchmark.h>

#include "autodetect/finder/frame_search.h"
#include "autodetect/finder/picture_regions.h"
#include "autodetect/finder/test_scans.h"
#include "autodetect/image_automatic.h"
#include "settings/frames/frame_defaults.h"

namespace {

constexpr int width = 850, height = 1170;
constexpr double mm = TestScan::pixelsPerMm;

PreviewPictures picturesOf(TestScan& scan) {
  scan.addNoise();
  PreviewPictures pictures;
  pictures.geometry.area = scan.bitmap.bounds();
  pictures.geometry.shown = {0, 0, width / 100.0, height / 100.0};
  pictures.uncorrected = std::make_shared<Bitmap>(scan.bitmap);
  return pictures;
}

PreviewPictures sixPrints() {
  TestScan scan(width, height, {245, 245, 245}, 1);
  for (int i = 0; i < 6; ++i)
    scan.lay(TestScan::boxAt({220.0 + i % 2 * 410, 200.0 + i / 2 * 380}, 340, 260, i * 3 - 8),
             scan.scene(20, 230));
  return picturesOf(scan);
}

void imageAutomatic(benchmark::State& state) {
  const PreviewPictures pictures = sixPrints();
  FrameSettings frame;
  setDefaultFrameSettings(frame, {.imageWidth = width / 100.0, .imageHeight = height / 100.0}, true);
  for (auto _ : state) runImageAutomatic(frame, pictures, {});
}

void regions(benchmark::State& state) {
  const SearchedPreview preview{sixPrints()};
  for (auto _ : state) state.counters["found"] = double(runFrameSearch(preview, allFramesTemplate()).size());
}

/// Twelve slides, or four strips of six.
void fullHolder(benchmark::State& state) {
  const FrameTemplate holder = holderTemplates(8, 700).at(std::size_t(state.range()));
  TestScan scan(width, height, {8, 8, 8}, 1);
  for (const auto [x, y, slotWidth, slotHeight] : holder.holderSlots) {
    const int count = holder.filmStrip ? 6 : 1;
    for (int i = 0; i < count; ++i) {
      const DoublePoint centre{x + slotWidth / 2, y + slotHeight / 2 + (i - (count - 1) / 2.0) * 38};
      scan.lay(TestScan::boxAt(mm * centre, 24 * mm, 36 * mm, 0), scan.scene(30, 230));
    }
  }
  const SearchedPreview preview{picturesOf(scan)};
  for (auto _ : state) state.counters["found"] = double(runFrameSearch(preview, holder).size());
}

BENCHMARK(imageAutomatic)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(regions)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(fullHolder)
    ->DenseRange(0, 1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

}  // namespace
