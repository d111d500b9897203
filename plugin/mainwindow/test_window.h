#pragma once

#include <QTest>

#include "mainwindow/main_window.h"
#include "mainwindow/preview/preview_feed.h"
#include "session/test_session.h"
#include "widgets/picture/picture_view.h"
#include "workbench/preview_transform.h"

/// The base of tests in a main window that shows the picture of `SessionTest`, 1.2 by 0.8 inches.
class MainWindowTest : public SessionTest {
 protected:
  MainWindowTest() {
    window.resize(700, 460);
    window.show();
    waitForPreview();
  }

  /// Waits until the preview shows all that has been changed.
  void waitForPreview() {
    EXPECT_TRUE(QTest::qWaitFor([this] { return window.isSettled(); }, 60000));
  }

  PictureView* canvas() const { return item<PictureView>(window, command::previewMenu); }
  /// Tells where the preview shows a place of the picture.
  QPoint pointAt(DoublePoint inches) const {
    return canvas()->pictureToView().map(toPreview(inches, workbench.preview().geometry)).toPoint();
  }

  void mouse(QEvent::Type type, QPoint place, Qt::KeyboardModifiers modifiers = {}) const {
    QMouseEvent event(type, place, canvas()->mapToGlobal(place),
                      type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                      type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, modifiers);
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(canvas(), &event);
  }
  void dragOnPreview(DoublePoint from, DoublePoint to, Qt::KeyboardModifiers modifiers = {}) {
    const QPoint start = pointAt(from), end = pointAt(to);
    mouse(QEvent::MouseButtonPress, start, modifiers);
    if (start != end) mouse(QEvent::MouseMove, end, modifiers);
    mouse(QEvent::MouseButtonRelease, end, modifiers);
    waitForPreview();
  }
  void clickOnPreview(DoublePoint place, Qt::KeyboardModifiers modifiers = {}) {
    dragOnPreview(place, place, modifiers);
  }

  MainWindow window{session};
  MainWorkbench& workbench = window.workbench();
  CommandRegistry& commands = workbench.commands();
};
