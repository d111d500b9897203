// A camera file of 24 million pixels: identifying, converting beside LibRaw's own work, cancelling that,
// and a slider's step.

#include <benchmark/benchmark.h>
#include <libraw/libraw.h>
#include <malloc.h>

#include <chrono>
#include <fstream>
#include <future>
#include <thread>

#include "cameraraw/raw_decoder.h"
#include "cameraraw/test_dng.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/preview/preview_renderer.h"
#include "platform/files/temporary_file.h"
#include "settings/frames/frame_defaults.h"

namespace {

// Measures the handling of camera files on one synthetic DNG, which the first call of cameraFile
// writes and later calls share. The benchmarks ask for it before their loops, so its making stays
// out of the times. convert and librawAlone form a pair for comparison, cancel supplies its own
// times, and sliderStep renders one loaded preview again and again with changed settings.
const std::string& cameraFile() {
  // Static, so that the file stays until the process ends.
  static const TemporaryFile file("bench.dng");
  static const std::string path =
      TestCamera{.width = 6000, .height = 4000}.photograph(file.path(), [](int x, int y) {
        // Red runs from 0.1 to 0.799, green to 0.599 and blue to 0.415, so no channel reaches 1.
        return Vector3{0.1 + x % 700 * 0.001, 0.1 + y % 500 * 0.001, 0.1 + (x ^ y) % 64 * 0.005};
      });
  return path;
}

/// The most memory that the process has held since the last call.
double takePeakMegabytes() {
  std::ifstream status("/proc/self/status");
  // Stops behind the label, so that the next word is the number. If the label is not found, the
  // result is 0.
  for (std::string word; status >> word && word != "VmHWM:";) continue;
  double kilobytes = 0;
  status >> kilobytes;
  // Gives freed heap back first; otherwise it would still count in the next peak.
  malloc_trim(0);
  // The value 5 makes Linux reset the peak to the memory held now.
  std::ofstream("/proc/self/clear_refs") << "5";
  // The kernel counts in units of 1024 bytes: 100,000 of them are 102.4 MB.
  return kilobytes * 1024 / 1e6;
}

void identify(benchmark::State& state) {
  cameraFile();
  for (auto _ : state) benchmark::DoNotOptimize(identifyRawFile(cameraFile()));
}

void convert(benchmark::State& state) {
  cameraFile();
  const TemporaryFile converted("bench.psd");
  Progress progress;
  // Drops the peak from writing the camera file, so that the counter below shows the conversion's.
  takePeakMegabytes();
  for (auto _ : state) {
    if (convertRawToPsdFile(cameraFile(), converted.path(), progress) != ReaderResult::done)
      state.SkipWithError("not converted");
  }
  state.counters["peak_MB"] = takePeakMegabytes();
}

/// Times the way from the wish to cancel, so many milliseconds into the conversion, to its end.
void cancel(benchmark::State& state) {
  cameraFile();
  const TemporaryFile converted("cancelled.psd");
  for (auto _ : state) {
    Progress progress;
    auto conversion = std::async(
        std::launch::async, [&] { return convertRawToPsdFile(cameraFile(), converted.path(), progress); });
    std::this_thread::sleep_for(std::chrono::milliseconds(state.range()));
    const auto start = std::chrono::steady_clock::now();
    progress.cancel();
    const bool isCancelled = conversion.get() == ReaderResult::cancelled;
    // Taken after get() has returned, so the time runs from the cancel to the thread's result.
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    // A late cancel meets a finished conversion, whose time says nothing about cancelling; the
    // label marks it.
    if (!isCancelled) state.SetLabel("was done before");
    if (isCancelled && fileExists(converted.path())) state.SkipWithError("a file is left");
  }
}

void librawAlone(benchmark::State& state) {
  cameraFile();
  for (auto _ : state) {
    const auto raw = std::make_unique<LibRaw>();
    libraw_output_params_t& options = raw->imgdata.params;
    // Camera colours without conversion to an output space, the camera's white balance and AHD
    // interpolation.
    options.output_color = 0, options.highlight = options.use_camera_wb = 1, options.user_qual = 3;
    // LibRaw's calls return 0 for success, so the first failure skips the steps after it.
    if (raw->open_file(cameraFile().c_str()) || raw->unpack() || raw->dcraw_process())
      state.SkipWithError("not decoded");
  }
}

/// Moves a slider on a preview of a million pixels; with the argument 0 for comparison a slider of the frame.
void sliderStep(benchmark::State& state) {
  const TemporaryFile cache("cache");
  RunOrder order;
  order.settings.rawCache.albumRoot = cache.path();
  order.image = openSourceImage(cameraFile(), order.settings);
  const DeviceDescription& device = order.image.device;
  setDefaultFrameSettings(order.frame, frameSurroundingsOf(device), true);
  Progress progress;
  // A 3:2 picture fitted into 1225 x 1225 becomes about 1225 x 817, which is the million pixels.
  const PreviewPictures loaded = loadPreview(
      order, fitPreview({0, 0, device.width, device.height}, false, {}, 1225, 1225), {}, progress);
  PreviewRenderer renderer;
  RenderedPreview shown;
  int step = 0;
  for (auto _ : state) {
    // Runs through 1 to 19 and then 0, so each step differs from the one before and there is
    // something new to render.
    step = (step + 1) % 20;
    if (state.range() == 0) order.frame.imageSaturation = std::int8_t(step);
    if (state.range() == 1) order.image.raw.development.exposure = step * 0.05;
    shown = renderer.render(loaded, order, {order.frame}, {}, progress);
  }
}

BENCHMARK(identify)->Unit(benchmark::kMillisecond);
BENCHMARK(convert)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(2);
BENCHMARK(librawAlone)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(2);
// Seven delays, from 10 to 1210 ms in steps of 200. Manual time leaves the sleep out.
BENCHMARK(cancel)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)->DenseRange(10, 1210, 200);
BENCHMARK(sliderStep)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(50)->Arg(0)->Arg(1);

}  // namespace
