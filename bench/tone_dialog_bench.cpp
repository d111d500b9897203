// How soon a point of the gradation or a marker of the histogram that is dragged shows on the screen. It
// needs a screen of at least 2200 x 1300 pixels, or QT_QPA_PLATFORM=offscreen.

#include <QtTest/qtestspontaneevent.h>
#include <benchmark/benchmark.h>

#include <QMouseEvent>
#include <QTabWidget>

#include "desk.h"
#include "host/wiring/image_settings.h"
#include "host/wiring/tones.h"
#include "tonal/ui/gradation/gradation_dialog.h"
#include "tonal/ui/graphs/curve_graph.h"
#include "tonal/ui/histogram/histogram_dialog.h"
#include "widgets/controls/marker_strip.h"

namespace {

/// A control and the place in it where the pointer takes hold.
using Grip = std::pair<QWidget*, QPointF>;

Grip gripOf(GradationDialog& dialog) {
  auto* graph = item<CurveGraph>(dialog, GradationDialog::graph);
  return {graph, graph->toWidget(graph->handles().at(3).place)};
}
Grip gripOf(HistogramDialog& dialog) {
  auto* strip = item<CblMarkerStrip>(dialog, HistogramDialog::levelStrip);
  return {strip, {strip->placeOf(strip->value(0)), strip->height() / 2.0}};
}

/// Times the way from a move of the mouse in a dialog to the painted windows, with the histogram of the
/// result counted anew.
template <class Dialog>
void dragIn(benchmark::State& state) {
  constexpr int histogramPage = 1;
  Desk desk;
  MainWorkbench& workbench = desk.workbench();
  ToneTools& tones = wireTones(workbench);
  wireImageSettings(workbench, tones);
  QWidget* settings = workbench.window()->findChild<QWidget*>("image-settings");
  settings->findChild<QTabWidget*>()->setCurrentIndex(histogramPage);
  workbench.editFrame(addUsualCorrections);
  Dialog dialog(tones);
  dialog.show();
  desk.settle();

  const Grip grip = gripOf(dialog);
  const auto send = [&](QEvent::Type type, double distance) {
    const QPointF place = grip.second + QPointF(distance, -distance);
    QMouseEvent event(type, place, place, Qt::LeftButton, Qt::LeftButton, {});
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(grip.first, &event);
  };
  send(QEvent::MouseButtonPress, 0);
  int step = 0;
  for (auto _ : state) {
    const FrameSettings before = workbench.frame();
    send(QEvent::MouseMove, 5 + 3 * (++step % 10));
    if (workbench.frame() == before) std::abort();
    desk.settle();
  }
}

BENCHMARK(dragIn<GradationDialog>)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(100);
BENCHMARK(dragIn<HistogramDialog>)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(100);

}  // namespace
