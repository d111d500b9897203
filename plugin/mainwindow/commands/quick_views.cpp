#include <QApplication>

#include "mainwindow/commands/own_commands.h"
#include "mainwindow/frames/frame_painting.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/measuring_tool.h"
#include "mainwindow/preview/preview_feed.h"
#include "mainwindow/preview/tool_stack.h"
#include "settings/preferences.h"
#include "widgets/input/held_keys.h"

namespace {

QuickView quickViewOf(Qt::Key key) {
  switch (key) {
    case Qt::Key_F5:
      return QuickView::darkest;
    case Qt::Key_F6:
      return QuickView::brightest;
    case Qt::Key_F7:
      return QuickView::mask;
    default:
      return QuickView::none;
  }
}

QPointF middleOf(Point pixel) {
  return {pixel.x + 0.5, pixel.y + 0.5};
}

void measureExtremePoint(MainWorkbench& workbench, bool brightest) {
  const auto point = workbench.feed().rendered().findExtremePoint(
      workbench.frame(), brightest, workbench.preferences().Auto_AutoFrame_Inset);
  point ? addFixedMeasuringPoint(workbench, middleOf(point->position)) : QApplication::beep();
}

}  // namespace

void addQuickViews(MainWorkbench& workbench) {
  PreviewFeed& feed = workbench.feed();
  watchHeldKeys(feed, [&feed](Qt::Key key, bool isDown) {
    const QuickView view = quickViewOf(key);
    if (view == QuickView::none) return;
    if (isDown || feed.view().quickView == view) feed.showQuickView(isDown ? view : QuickView::none);
  });
  workbench.tools().addOverlay([&feed](QPainter& painter, double pixelsPerPoint) {
    if (const auto& point = feed.rendered().extremePoint) {
      drawMarker(painter, middleOf(point->position), Marker::ringWithCross, {}, pixelsPerPoint);
    }
  });
  workbench.commands().add(command::extremePoints, {[&workbench](const CommandCall& call) {
                             if (call.hasShift()) measureExtremePoint(workbench, call.spot.y() <= 0.5);
                           }});
}
