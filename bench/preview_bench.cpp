// A preview of two million pixels of a picture of 6000 x 4000 x 3 x 16 bits: read from its file, beside
// vipsthumbnail, read from its cache, and rendered after a change of the frame.

#include <cstdlib>

#include "colormanagement/profiles/standard_profiles.h"
#include "film/curve_editing.h"
#include "film/factory_films.h"
#include "film/film_catalogue.h"
#include "imagefiles/output/image_writer.h"
#include "masked_layers.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/preview/preview_renderer.h"
#include "pipeline/steps/color_steps.h"
#include "pipeline/steps/film_step.h"
#include "platform/files/temporary_file.h"
#include "scan_picture.h"
#include "threads.h"

namespace {

// Measures how long a preview takes to appear and to follow a change. `pictureOrder` writes one
// test picture and opens it once for all benchmarks, and `load` reads a preview of it, with or
// without caches. `openPreview` repeats that reading, while `changeFrame`, `dragMaskedLayers` and
// `changeFilm` load once, render once before the clock starts, and then time one small change and
// the rendering after it. The `drag` functions are those changes.
constexpr int previewSide = 1732;

const RunOrder& pictureOrder() {
  // Stands before `order`, which opens it by its path: statics of a function are built in this
  // order and destroyed in reverse, so the file outlives the order.
  static const TemporaryFile file("bench.tif");
  static const RunOrder order = [] {
    writeScanPicture(file.path());
    RunOrder made;
    made.settings.colors.workingProfile = standardProfilePath(StandardProfile::adobeRgb);
    made.image = openSourceImage(file.path(), made.settings);
    // Comes after the opening of the image, whose device it needs for the defaults.
    setDefaultFrameSettings(made.frame, frameSurroundingsOf(made.image.device), true);
    return made;
  }();
  return order;
}

PreviewPictures load(const PreviewCaches& caches = {}, const OrientationEntry& orientation = {}) {
  const RunOrder& order = pictureOrder();
  Progress progress;
  return loadPreview(order, fitPreview(order.frame.scanRect(), false, orientation, previewSide, previewSide),
                     caches, progress);
}

const PreviewView& viewWithMonitor() {
  static const PreviewView view{.monitor = standardProfile(StandardProfile::sRgb)};
  return view;
}

/// With `isShown` it goes up to the bitmap for the screen, by a renderer that has kept nothing.
void openPreview(benchmark::State& state, bool isCached, bool isShown) {
  const TemporaryFile cache("cache");
  const PreviewCaches caches{isCached ? cache.path() : ""};
  // Fills the caches before the loop. This is also where the test picture gets written on a first
  // call, so neither falls into the measured time.
  writePreviewCaches(pictureOrder(), load(), caches);
  Progress progress;
  for (auto _ : state) {
    const PreviewPictures pictures = load(caches);
    if (isShown) PreviewRenderer().render(pictures, pictureOrder(), {}, viewWithMonitor(), progress);
  }
}

void vipsthumbnail(benchmark::State& state) {
  const TemporaryFile thumbnail("thumbnail.v");
  // Calls `pictureOrder` outside the loop, so that the making of the picture is not counted
  // against the tool.
  const std::string command = "vipsthumbnail '" + pictureOrder().image.path + "' --size " +
                              std::to_string(previewSide) + " -o '" + thumbnail.path() + "'";
  for (auto _ : state) {
    // A command that fails returns quickly and would look like a very good time, so the benchmark
    // ends with an error instead.
    if (std::system(command.c_str()) != 0) return state.SkipWithError("vipsthumbnail failed");
  }
}

/// Curves, a selective correction and the monitor profile, on a frame over the whole preview.
void changeFrame(benchmark::State& state, int bits, int quarterTurns,
                 void (*change)(FrameSettings&, int step)) {
  const auto threads = chosenThreads(state);
  const PreviewPictures pictures = load({}, orientationEntry(0, 0, quarterTurns));
  // The list owns a copy of the frame, and `frame` refers into it, so a change reaches the next
  // rendering without touching the shared order.
  FrameList frames{pictureOrder().frame};
  FrameSettings& frame = frames.front();
  frame.bitDepth = std::uint8_t(bits);
  addUsualCorrections(frame);

  PreviewRenderer renderer;
  Progress progress;
  // The first rendering stays outside the loop, so the passes measure a renderer that has already
  // seen these pictures. The result is kept until the next one replaces it, as on a screen.
  RenderedPreview onScreen = renderer.render(pictures, pictureOrder(), frames, viewWithMonitor(), progress);
  int step = 0;
  for (auto _ : state) {
    // Steps run 1 to 19, then 0, and start again. Neighbouring passes always differ, so no
    // rendering finds its frame unchanged.
    change(frame, ++step % 20);
    onScreen = renderer.render(pictures, pictureOrder(), frames, viewWithMonitor(), progress);
  }
}

void dragCurve(FrameSettings& frame, int step) {
  frame.toneBlocks[1].brightness = toShort(step);
}
void dragColor(FrameSettings& frame, int step) {
  frame.colorLayers.layers[0].sixSectorValues[3] = toShort(step);
}

void dragMaskedLayers(benchmark::State& state) {
  const auto threads = chosenThreads(state);
  const PreviewPictures pictures = load();
  // A copy, because the masks and layers must not reach the order that the other benchmarks share.
  RunOrder order = pictureOrder();
  addMaskedLayers(order);
  PreviewRenderer renderer;
  Progress progress;
  RenderedPreview onScreen = renderer.render(pictures, order, {order.frame}, viewWithMonitor(), progress);
  int step = 0;
  for (auto _ : state) {
    dragColor(order.frame, ++step % 20);
    onScreen = renderer.render(pictures, order, {order.frame}, viewWithMonitor(), progress);
  }
}

/// A step in the dialog of a negative: the change, the balance that follows it, and the picture.
void changeFilm(benchmark::State& state, bool isHighBit, void (*change)(RunOrder&, int step)) {
  const auto threads = chosenThreads(state);
  const PreviewPictures pictures = load();
  RunOrder order = pictureOrder();
  order.image.mode.negative = true;
  order.image.device.isHighBit = isHighBit;
  // The curves must be entered under the film choice of the frame before `measureFilm`, which is
  // given this order. `dragFilmPoint` also counts on an entry being there.
  order.records.films[filmChoiceOf(order.frame)] = factoryFilms().front().curves;
  // Replaces the frame by the measured one, so the drags start from a balanced negative.
  order.frame = measureFilm(order, pictures);

  PreviewRenderer renderer;
  Progress progress;
  RenderedPreview onScreen = renderer.render(pictures, order, {order.frame}, viewWithMonitor(), progress);
  PreviewView view = viewWithMonitor();
  // Set only after the first rendering, so that one is done as at rest and the passes as in a
  // drag.
  view.isInDrag = true;
  int step = 0;
  for (auto _ : state) {
    change(order, ++step % 20);
    // Has to follow the change and precede the rendering, since it writes the new balance into the
    // frame that is rendered.
    balanceFilmChannels(order.frame, negativeOf(order, pictures));
    onScreen = renderer.render(pictures, order, {order.frame}, view, progress);
  }
}

void dragExposure(RunOrder& order, int step) {
  // Runs from 0.51 to 0.605 over the 20 steps.
  order.frame.filmExposure = 0.51f + 0.005f * float(step);
}
void dragMarker(RunOrder& order, int step) {
  order.frame.filmParameters[1].low = 0.1f + 0.002f * float(step);
}
void dragFilmPoint(RunOrder& order, int step) {
  // Takes the first entry of the films, so there must be one.
  FilmCurveSet& set = order.records.films.begin()->second;
  const int middle = selectCurveForExposure(set, order.frame.filmExposure);
  // Starts from the factory curve each time and not from the one dragged last, so the steps do not
  // add up. The point moves between 0.4 and 0.495 in height.
  set[middle] = dragCurvePoint(factoryFilms().front().curves[middle], 5, 0, {0.8, 0.4 + 0.005 * step}, true);
}

void inMilliseconds(benchmark::internal::Benchmark* timed) {
  // Real time is what a user waits for. The processor time is that of all threads of this process,
  // which leaves out vipsthumbnail, as it runs in a process of its own.
  timed->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
}
void onAllAndOnOneThread(benchmark::internal::Benchmark* timed) {
  timed->Apply(inMilliseconds)->ArgName("threads")->Arg(0)->Arg(1);
}

BENCHMARK(vipsthumbnail)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(openPreview, read, false, false)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(openPreview, read_and_shown, false, true)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(openPreview, cached, true, false)->Apply(inMilliseconds);
BENCHMARK_CAPTURE(openPreview, cached_and_shown, true, true)->Apply(inMilliseconds);
// The numbers after the name are the bits and the quarter turns, so the next line measures a
// turned preview with 16 bits.
BENCHMARK_CAPTURE(changeFrame, curve_8_bits, 8, 0, dragCurve)->Apply(onAllAndOnOneThread);
BENCHMARK_CAPTURE(changeFrame, curve_16_bits_turned, 16, 1, dragCurve)->Apply(onAllAndOnOneThread);
BENCHMARK_CAPTURE(changeFrame, color_8_bits, 8, 0, dragColor)->Apply(onAllAndOnOneThread);
BENCHMARK(dragMaskedLayers)->Apply(onAllAndOnOneThread);
BENCHMARK_CAPTURE(changeFilm, exposure_8_bits, false, dragExposure)->Apply(onAllAndOnOneThread);
BENCHMARK_CAPTURE(changeFilm, exposure_16_bits, true, dragExposure)->Apply(onAllAndOnOneThread);
BENCHMARK_CAPTURE(changeFilm, marker_16_bits, true, dragMarker)->Apply(onAllAndOnOneThread);
BENCHMARK_CAPTURE(changeFilm, point_16_bits, true, dragFilmPoint)->Apply(onAllAndOnOneThread);

}  // namespace
