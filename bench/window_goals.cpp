// The main window with its palette, a picture of 6000 x 4000 x 3 x 16 bits and a preview of two million
// pixels: how soon a changed frame is on the screen, and how long opening, zooming, storing and saving
// hold the interface. It needs a screen of at least 2200 x 1300 pixels.

#include <QFileDialog>
#include <QLineEdit>
#include <filesystem>

#include "desk.h"
#include "goal.h"
#include "hold_watch.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/preview_zoom.h"

namespace {

struct Times {
  double mean;  ///< of a step, up to the painted window
  double longestHold;
};

Times inWindow(void (*act)(Desk& desk, int step), int steps) {
  Desk desk;
  desk.workbench().editFrame(addUsualCorrections);
  desk.settle();
  const HoldWatch watch;
  const double total = millisecondsOf([&] {
    for (int step = 1; step <= steps; ++step) {
      act(desk, step);
      desk.settle();
    }
  });
  return {total / steps, watch.longestMilliseconds()};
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
/// Saves with the question for the name, as "Scan" does it.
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
  require(std::filesystem::exists(path), "saving " + path);
}
void store(Desk& desk, int step) {
  setCurve(desk, step);
  (void)desk.workbench().session().save();
}

}  // namespace

int main() {
  goal("a step of a dragged curve is on the screen", inWindow(dragCurve, 100).mean, 16, "ms");
  showFigure("a curve that is let go", inWindow(setCurve, 40).mean, "ms");
  goal("longest hold while opening", inWindow(openOther, 8).longestHold, 50, "ms");
  goal("longest hold while zooming", inWindow(zoom, 9).longestHold, 50, "ms");
  goal("longest hold while panning", inWindow(pan, 10).longestHold, 50, "ms");
  goal("longest hold while saving a file", inWindow(saveFile, 3).longestHold, 50, "ms");
  goal("longest hold while storing settings", inWindow(store, 10).longestHold, 50, "ms");
  return goalsResult();
}
