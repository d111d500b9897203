#pragma once

#include <QMouseEvent>

#include "tonal/ui/tone_tools.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/test_workbench.h"

/// This is the base of the tests of the tone dialogs.
class ToneDialogTest : public testing::Test {
 protected:
  ChannelCurveBlock& block(int channel) { return bench.frameList.front().toneBlocks.at(channel); }

  static void sendMouse(QWidget& widget, QEvent::Type type, QPointF place, Qt::KeyboardModifiers keys = {}) {
    QMouseEvent event(type, place, place, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                      type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, keys);
    QApplication::sendEvent(&widget, &event);
  }

  /// Presses at the first place, moves over the others and lets go.
  static void drag(QWidget& widget, const std::vector<QPointF>& places, Qt::KeyboardModifiers keys = {}) {
    sendMouse(widget, QEvent::MouseButtonPress, places.front(), keys);
    for (std::size_t i = 1; i < places.size(); ++i) sendMouse(widget, QEvent::MouseMove, places[i], keys);
    sendMouse(widget, QEvent::MouseButtonRelease, places.back(), keys);
  }

  TestWorkbench bench;
  ActivePoints activePoints = allPointsActive;
  FrameSettings castRemoved = bench.frame();
  ToneTools tools{bench, activePoints, {.withCastRemoved = [this] { return castRemoved; }}};
};
