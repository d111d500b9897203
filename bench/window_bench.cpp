// The main window with its palette, a picture of 6000 x 4000 x 3 x 16 bits and a preview of two million
// pixels: how soon a changed frame is on the screen, and how long opening, zooming, storing and saving
// hold the interface. It needs a screen of at least 2200 x 1300 pixels, or QT_QPA_PLATFORM=offscreen.

#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QFileDialog>
#include <QLineEdit>
#include <ctime>
#include <filesystem>

#include "desk.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/preview_zoom.h"

namespace {

double threadMilliseconds() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

/// Notes the longest time between two turns of the event loop: by the clock, and as this thread's own work,
/// which a busy machine doesn't stretch.
class HoldWatch {
 public:
  explicit HoldWatch(benchmark::State& state) : state_(state) {
    clock_.start();
    ticks_.callOnTimeout([this] { tick(); });
    ticks_.start(1);
  }
  ~HoldWatch() {
    state_.counters["held_ms"] = held_;
    state_.counters["held_cpu_ms"] = heldWorking_;
  }

 private:
  void tick() {
    held_ = std::max(held_, double(clock_.restart()));
    const double now = threadMilliseconds();
    heldWorking_ = std::max(heldWorking_, now - std::exchange(worked_, now));
  }

  benchmark::State& state_;
  QElapsedTimer clock_;
  QTimer ticks_;
  double worked_ = threadMilliseconds(), held_ = 0, heldWorking_ = 0;
};

/// The time is that up to the painted window; the processor's time is that of the interface alone.
void inWindow(benchmark::State& state, void (*act)(Desk& desk, int step)) {
  Desk desk;
  desk.workbench().editFrame(addUsualCorrections);
  desk.settle();
  state.counters["Mpx"] =
      desk.workbench().preview().corrected->width() / 1e6 * desk.workbench().preview().corrected->height();
  const HoldWatch watch(state);
  int step = 0;
  for (auto _ : state) {
    act(desk, ++step);
    desk.settle();
  }
}

void changeCurve(Desk& desk, int step, Refresh refresh) {
  FrameSettings frame = desk.workbench().frame();
  frame.toneBlocks[1].brightness = toShort(step % 20);
  desk.workbench().changeFrame(frame, refresh);
}
void dragCurve(Desk& desk, int step) {
  changeCurve(desk, step, Refresh::live);
}
void setCurve(Desk& desk, int step) {
  changeCurve(desk, step, Refresh::settled);
}
void openOther(Desk& desk, int step) {
  desk.workbench().switchImageSource(
      [&](Session& session) { return session.openPicture(desk.picture(step % 2)).isDone(); });
}
void zoom(Desk& desk, int step) {
  PreviewZoom& zoom = desk.workbench().zoom();
  step % 3 == 0 ? zoom.leaveZoomToFrame() : zoom.zoomInAtPoint({1.0 + step, 2});
}
void pan(Desk& desk, int step) {
  PreviewZoom& zoom = desk.workbench().zoom();
  zoom.zoomToImageRect(zoom.areaAt({4 + 0.1 * step, 3}, 100));
}
/// With the question for the name, as "Scan" does it.
void saveFile(Desk& desk, int step) {
  const std::string path = desk.picture(1 + step);
  QTimer typist;
  typist.callOnTimeout([&] {
    for (QWidget* window : QApplication::topLevelWidgets()) {
      auto* chooser = qobject_cast<QFileDialog*>(window);
      if (!chooser || !chooser->isVisible()) continue;
      chooser->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
      static_cast<QDialog*>(chooser)->accept();
    }
  });
  typist.start(100);
  desk.workbench().commands().run(command::scan);
  if (!std::filesystem::exists(path)) std::abort();
}
void store(Desk& desk, int step) {
  setCurve(desk, step);
  (void)desk.workbench().session().save();
}

template <int count>
void times(benchmark::internal::Benchmark* timed) {
  timed->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(count);
}

BENCHMARK_CAPTURE(inWindow, drag_curve, dragCurve)->Apply(times<100>);
BENCHMARK_CAPTURE(inWindow, set_curve, setCurve)->Apply(times<40>);
BENCHMARK_CAPTURE(inWindow, open, openOther)->Apply(times<8>);
BENCHMARK_CAPTURE(inWindow, zoom, zoom)->Apply(times<9>);
BENCHMARK_CAPTURE(inWindow, pan, pan)->Apply(times<10>);
BENCHMARK_CAPTURE(inWindow, save_file, saveFile)->Apply(times<3>);
BENCHMARK_CAPTURE(inWindow, store, store)->Apply(times<10>);

}  // namespace
