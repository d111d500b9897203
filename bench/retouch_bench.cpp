// Retouching in the main window, with a dusty slide of 6000 x 4000 x 3 x 16 bits at 4000 ppi and a preview of
// two million pixels. It needs a screen of at least 2200 x 1300 pixels, or QT_QPA_PLATFORM=offscreen.
// Whole files: deliver_file --dust and --infrared.

#include <benchmark/benchmark.h>

#include <QAbstractButton>
#include <QAbstractSlider>

#include "desk.h"
#include "mainwindow/preview/tool_stack.h"
#include "pipeline/steps/dust_step.h"
#include "retouch/test_dusty_scan.h"
#include "retouch/ui/clone/clone_dialog.h"
#include "retouch/ui/dust/dust_dialog.h"

namespace {

void writeDustySlide(const std::string& path) {
  static const DustyScan<std::uint16_t> slide(6000, 4000, {0, 7});
  OutputMetadata metadata;
  metadata.infrared = [] { return slide.infraredRows(); };
  const Rows rows = rowsOfImage(slide.dusty.view(), PixelColor::rgb, 4000);
  Progress progress;
  if (!runImageWriter(EblSaveType::tiff, *rows, metadata, {}, path, progress).isDone()) std::abort();
}

DefectRemovalSettings softwareLayer(bool withScratches) {
  DefectRemovalSettings layer = initDefectRemovalSettings(1, false);
  layer.defectSize = 10;
  layer.intensity = 60;
  layer.elongatedScratches = withScratches;
  return layer;
}

/// Times the way from a new "Erkennung" of the last layer to the painted detail.
void moveDustSlider(benchmark::State& state, const std::vector<DefectRemovalSettings>& layers) {
  Desk desk(writeDustySlide);
  MainWorkbench& workbench = desk.workbench();
  workbench.editPreferences([](PreferencesRecord& preferences) {
    preferences.Internal_DSC_Expert_Mode_On = true;
    preferences.Internal_DSC_Display_Mode = int(DustView::corrected);
  });
  workbench.editFrame([&](FrameSettings& frame) {
    frame.defectRemovalMode = DefectRemovalMode::infraredLayers;
    frame.defectSettings.layerCount = frame.defectSettings.currentLayer = std::uint16_t(layers.size());
    std::ranges::copy(layers, frame.defectSettings.layers.begin());
  });
  DustDialog dialog(workbench, [&] { return dustRoadOf(workbench.session().orderFor(workbench.frame())); });
  dialog.show();
  dialog.detail().finish();
  int step = 0;
  for (auto _ : state) {
    workbench.editFrame([&](FrameSettings& frame) {
      DefectRemovalSettings& layer = frame.defectSettings.layers[layers.size() - 1];
      layer.detection = 35 + step % 20;
      layer.infraredThreshold = 8 + step % 10;
    });
    dialog.detail().finish();
    desk.settle();
    ++step;
  }
}

/// Twenty steps of the pointer, each painted. `step` chooses the place.
void paintStroke(MainWorkbench& workbench, int step, bool isShown) {
  PreviewTool& brush = *workbench.tools().current();
  const auto at = [&](int way) {
    return PreviewPointer{{100.0 + step * 97 % 1200 + 8 * way, 100.0 + step * 61 % 900}, 1, Qt::LeftButton};
  };
  brush.press(at(0));
  for (int way = 1; way <= 20; ++way) {
    brush.drag(at(way));
    if (!isShown) continue;
    workbench.repaintTools();
    QApplication::processEvents();
  }
  brush.release(at(20));
}

/// A dialog whose frame has strokes of a brush for dust, the smallest there is.
struct Retouched {
  explicit Retouched(std::int64_t strokes) {
    dialog.show();
    moveSizeSlider(0);
    desk.workbench().tools().current()->press({{130, 130}, 1, Qt::LeftButton, Qt::AltModifier});
    for (int step = 0; step <= strokes; ++step) paintStroke(desk.workbench(), step, false);
    dialog.sendCommand(CloneDialog::undoButton);
    desk.settle();
  }

  void moveSizeSlider(int percent) {
    item<QAbstractSlider>(dialog, CloneDialog::widthSlider)->setSliderPosition(percent);
  }

  Desk desk{writeDustySlide};
  CloneDialog dialog{desk.workbench()};
};

void cloneStroke(benchmark::State& state) {
  Retouched picture(state.range());
  int step = 0;
  for (auto _ : state) paintStroke(picture.desk.workbench(), ++step, true);
}

/// Paints with the largest brush that looks for its source by itself.
void strokeWithTexture(benchmark::State& state) {
  Retouched picture(0);
  picture.moveSizeSlider(62);
  item<QAbstractButton>(picture.dialog, CloneDialog::autoTexture)->click();
  int step = 0;
  for (auto _ : state) paintStroke(picture.desk.workbench(), ++step, true);
}

/// Every new preview paints the strokes again.
void curveOverStrokes(benchmark::State& state) {
  Retouched picture(state.range());
  int step = 0;
  for (auto _ : state) {
    picture.desk.workbench().editFrame(
        [&](FrameSettings& frame) { frame.toneBlocks[1].brightness = toShort(++step % 20); }, Refresh::live);
    picture.desk.settle();
  }
}

void inMilliseconds(benchmark::internal::Benchmark* run) {
  run->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations(20);
}

const DefectRemovalSettings infrared = initDefectRemovalSettings(1, true), dust = softwareLayer(false),
                            scratches = softwareLayer(true);
BENCHMARK_CAPTURE(moveDustSlider, infrared, std::vector{infrared})->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveDustSlider, software, std::vector{dust})->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveDustSlider, with_scratches, std::vector{scratches})->Apply(inMilliseconds);
BENCHMARK_CAPTURE(moveDustSlider, fourth_layer, std::vector{infrared, dust, scratches, dust})
    ->Apply(inMilliseconds);
BENCHMARK(cloneStroke)->Arg(0)->Arg(1000)->Apply(inMilliseconds);
BENCHMARK(strokeWithTexture)->Apply(inMilliseconds);
BENCHMARK(curveOverStrokes)->Arg(0)->Arg(100)->Arg(1000)->Apply(inMilliseconds);

}  // namespace
