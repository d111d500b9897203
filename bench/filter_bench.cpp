// What the user waits for with a print of 6000 x 4000 x 3 x 16 bits at 600 ppi: the detection of its screen,
// and a dialog's detail after a slider has moved. Whole files: deliver_file --descreen and --contrast.

#include <cstdlib>

#include "imagefiles/output/image_writer.h"
#include "pipeline/detail_road.h"
#include "platform/files/temporary_file.h"
#include "sharpen/descreen/screen_detector.h"
#include "sharpen/descreen/test_screen.h"
#include "sharpen/filter_settings.h"
#include "threads.h"

namespace {

constexpr int resolution = 600, linesPerInch = 133;

Rows printRows() {
  static const auto print = drawLevels<std::uint16_t>(6000, 4000, 3, [](int x, int y, int channel) {
    return TestScreen{double(resolution) / linesPerInch, 15.0 + 30 * channel}.at(x, y);
  });
  return rowsOfImage(print.view(), PixelColor::rgb, resolution);
}

/// The tones were noted while the rows passed.
void detect(benchmark::State& state) {
  Progress progress;
  ScreenDetector detector(printRows()->format());
  const auto picture = keepWholePicture(*detector.surveyTiles(printRows()), {}, progress);
  for (auto _ : state) state.counters["lpi"] = detector.detect(*picture, resolution).value_or(0);
}

/// 300 pixels square, and its margin.
void moveSlider(benchmark::State& state, EblFilterMode mode, bool keepsText) {
  const TemporaryFile file("print.tif");
  Progress progress;
  if (!runImageWriter(EblSaveType::tiff, *printRows(), {}, {}, file.path(), progress).isDone()) std::abort();
  RunOrder order;
  order.image = openSourceImage(file.path(), order.settings);
  FrameSettings& frame = order.frame;
  setDefaultFrameSettings(frame, frameSurroundingsOf(order.image.device), true);
  frame.setScanRect({4, 3, 400.0 / resolution, 400.0 / resolution});
  frame.bitDepth = 16;
  frame.inputScreen = linesPerInch;
  frame.descreenKeepEdges = frame.descreenKeepText = keepsText;
  pickFilterMode(frame, mode);
  const DetailRoad road(order);
  for (auto _ : state) {
    frame.usmStrength = std::int16_t(frame.usmStrength % 500 + 1);
    benchmark::DoNotOptimize(readAllRows<std::uint16_t>(*road(frame, progress)));
  }
}

void inMilliseconds(benchmark::internal::Benchmark* run) {
  run->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations(20);
}

BENCHMARK(detect)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveSlider, unsharp_mask, EblFilterMode::unsharpMask, false)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveSlider, grain, EblFilterMode::tolx, false)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveSlider, descreen, EblFilterMode::descreenAndUnsharpMask, false)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveSlider, text_kept, EblFilterMode::descreenAndUnsharpMask, true)->Apply(inMilliseconds);

}  // namespace
