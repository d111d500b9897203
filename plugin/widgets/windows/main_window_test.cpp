/*
 * Checks where docks end up as the window's height changes, as they are torn off, and as a layout
 * is stored and restored. The fixture has a window with one tool and a picture; a test adds docks,
 * calls `show` with a height and then reads the geometry of the widgets. Tests of stored layouts
 * save from the fixture's window and restore into a second one, `next`.
 */
#include "widgets/windows/main_window.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDockWidget>
#include <QMouseEvent>
#include <QScreen>
#include <QTabBar>

#include "widgets/windows/dock_tabs.h"

namespace {

/// The screen that the tests have is 800 points high.
struct MainWindow : testing::Test {
  MainWindow() {
    window.setTools(button(tool, "Hand"));
    window.setContent(control<QWidget>(picture).atLeast(100, 100));
  }
  // `height` is the least height of the content; the dock's title comes on top of it. The name
  // serves as title too.
  QDockWidget* addDock(const std::string& name, int height,
                       Qt::DockWidgetArea side = Qt::RightDockWidgetArea) {
    auto* content = new QWidget;
    content->setMinimumSize(150, height);
    return window.addDock(name, name, content, true, side);
  }
  // It also resizes a window that is shown already. Docks are arranged in answer to events, so
  // these are handled before a test looks at the result.
  void show(int height) {
    window.resize(600, height);
    window.show();
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();
  }

  /// Qt moves those behind a tab out of the window.
  static bool isInFront(const QDockWidget& dock) { return dock.x() >= 0; }

  enum Item { tool = 1, picture };
  CblMainWindow window{nullptr, "Bilder"};
};

// The contents need 300 + 200 = 500 points: 700 is enough for both, 450 only for one above the
// tabs, and 250 not even for the upper one alone.
TEST_F(MainWindow, DocksBecomeTabsAndScrollWhereTheHeightIsShort) {
  const QDockWidget* upper = addDock("Palette", 300);
  QDockWidget* lower = addDock("Messpunkt", 200);
  show(700);
  EXPECT_FALSE(isDockBehindTab(*lower));

  show(450);
  EXPECT_EQ(window.height(), 450);
  EXPECT_TRUE(isDockBehindTab(*lower));
  EXPECT_TRUE(isInFront(*upper));

  show(250);
  EXPECT_EQ(window.height(), 250);
  // The dock is now lower than the 300 points of its content, which therefore has to scroll.
  EXPECT_LT(upper->height(), 250);

  show(700);
  EXPECT_FALSE(isDockBehindTab(*lower));
  EXPECT_GT(lower->y(), upper->y());

  // One that is opened where there is no room is seen, and the window stays as it is.
  lower->hide();
  // With the lower dock hidden, the 300 points of the upper one fit into 450. Showing the lower
  // one then forces tabs, and the newly opened dock must be the one in front.
  show(450);
  lower->show();
  show(450);
  EXPECT_EQ(window.height(), 450);
  EXPECT_TRUE(isInFront(*lower));
}

// The contents need 300 + 150 + 150 = 600 points, and titles and status line take more. So at 600
// the two lower docks share a place, which needs 300 + 150; at 400 all three do; at 780 each has
// its own.
TEST_F(MainWindow, DocksComeBackAsTheyWereOnceThereIsRoomAgain) {
  const QDockWidget* palette = addDock("Palette", 300);
  const QDockWidget* densitometer = addDock("Densitometer", 150);
  const QDockWidget* settings = addDock("Bildeinstellungen", 150);
  const auto sharePlace = [&] {
    return !isDockBehindTab(*palette) && isDockBehindTab(*densitometer) && isDockBehindTab(*settings) &&
           isInFront(*densitometer);
  };
  show(600);
  EXPECT_TRUE(sharePlace());
  const auto tabs = [&] {
    QString titles;
    // Only tab bars that are seen count. The joined titles check the order of the tabs as well as
    // which docks share them.
    for (const auto* bar : window.findChildren<QTabBar*>())
      for (int i = 0; bar->isVisible() && i < bar->count(); ++i) titles += bar->tabText(i) + '|';
    return titles;
  };
  EXPECT_EQ(tabs(), "Densitometer|Bildeinstellungen|");
  show(400);
  EXPECT_TRUE(isDockBehindTab(*palette));
  show(600);
  EXPECT_TRUE(sharePlace());
  // After all three have shared one place, the former pair must return with the same tab order and
  // the same dock in front.
  EXPECT_EQ(tabs(), "Densitometer|Bildeinstellungen|");
  show(780);
  EXPECT_LT(palette->y(), densitometer->y());
  EXPECT_LT(densitometer->y(), settings->y());
}

TEST_F(MainWindow, ADockTornOffByItsButtonStandsBesideTheOthers) {
  QDockWidget* upper = addDock("Palette", 300);
  const QDockWidget* lower = addDock("Messpunkt", 200);
  show(700);
  upper->setFloating(true);
  show(700);
  // A floating dock's geometry is in screen coordinates, a docked one's in those of its parent, so
  // the latter is mapped before they are compared.
  EXPECT_FALSE(upper->geometry().intersects(QRect(lower->mapToGlobal(QPoint()), lower->size())));
}

TEST_F(MainWindow, DraggingADockAwayLeavesTheOthersThere) {
  QDockWidget* palette = addDock("Palette", 300);
  const QDockWidget* densitometer = addDock("Densitometer", 150);
  const QDockWidget* settings = addDock("Bildeinstellungen", 150);
  show(600);
  const QPoint title(20, 6), start = palette->mapToGlobal(title);
  // The events go straight to the dock, with a local and a global position that move by the same
  // distance. On release, the left button is the one that changed, but no button is held any more.
  const auto mouse = [&](QEvent::Type type, int way) {
    QMouseEvent event(type, title + QPoint(way, way), start + QPoint(way, way), Qt::LeftButton,
                      type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
    QCoreApplication::sendEvent(palette, &event);
    QCoreApplication::processEvents();
  };
  mouse(QEvent::MouseButtonPress, 0);
  for (int way = 100; way <= 400; way += 100) mouse(QEvent::MouseMove, way);
  mouse(QEvent::MouseButtonRelease, 400);
  // Under X11, Qt does this itself.
  palette->setWindowFlag(Qt::X11BypassWindowManagerHint, false);
  // Changing a window flag hides the widget in Qt, so it must be shown again.
  palette->show();
  show(600);
  ASSERT_TRUE(palette->isFloating());
  // Without the palette, the other two need only 150 + 150 points, so 600 is enough for them to
  // stand one below the other.
  EXPECT_FALSE(isDockBehindTab(*densitometer));
  EXPECT_GE(settings->y(), densitometer->y() + densitometer->height());
}

TEST_F(MainWindow, ComesBackWholeOnASmallerScreen) {
  const QRect area = window.screen()->availableGeometry();
  // As large as the available screen and shifted by 90 points, the window would stick out at the
  // right and at the bottom.
  window.setGeometry(area.translated(90, 90));
  window.show();
  EXPECT_TRUE(area.contains(window.frameGeometry()));
}

TEST_F(MainWindow, ToolsStayWhereTheyAre) {
  QDockWidget* panel = addDock("Assistent", 200, Qt::LeftDockWidgetArea);
  panel->hide();
  show(500);
  // The items have different parents, so their places are compared in the window's coordinates.
  const auto placeOf = [this](Item item) { return window.findItem(item)->mapTo(&window, QPoint()); };
  const QPoint toolPlace = placeOf(tool), picturePlace = placeOf(picture);
  panel->show();
  show(500);
  EXPECT_EQ(placeOf(tool), toolPlace);
  // The left dock opens between the tools and the picture: the tool keeps its place while the
  // picture moves to the right.
  EXPECT_GT(placeOf(picture).x(), picturePlace.x());
}

TEST_F(MainWindow, ATornOffDockArrivesAfterItsWindowAndBelongsToTheDesktop) {
  addDock("Palette", 200)->setFloating(true);
  show(500);
  const std::string layout = window.saveLayout();

  CblMainWindow next(nullptr, "Bilder");
  next.restoreLayout(layout);
  const QDockWidget* restored = next.addDock("Palette", "Palette", new QWidget, true);
  // The layout is restored before the dock exists, so its state is applied when it is added. It
  // floats by then but stays hidden until its window is shown.
  EXPECT_TRUE(restored->isFloating() && restored->isHidden());
  next.show();
  EXPECT_TRUE(restored->isVisible());
  EXPECT_FALSE(restored->windowFlags() & Qt::X11BypassWindowManagerHint);
  next.hide();
  EXPECT_TRUE(restored->isHidden());
}

TEST_F(MainWindow, ATornOffDockThatTheUserCannotCloseAlwaysComesBack) {
  QDockWidget* palette = window.addDock("Palette", "Palette", new QWidget);
  show(500);
  palette->setFloating(true);
  // The dock has no close button, but `close` called from code still hides it, and the layout is
  // stored in that state.
  palette->close();
  const std::string layout = window.saveLayout();
  // Both orders must work: restoring before the dock is added, and adding it before the layout is
  // restored.
  for (const bool isAddedFirst : {false, true}) {
    CblMainWindow next(nullptr, "Bilder");
    if (!isAddedFirst) next.restoreLayout(layout);
    const QDockWidget* restored = next.addDock("Palette", "Palette", new QWidget);
    if (isAddedFirst) next.restoreLayout(layout);
    next.show();
    EXPECT_TRUE(restored->isFloating() && restored->isVisible()) << isAddedFirst;
  }
}

TEST_F(MainWindow, ATornOffDockComesBackWhereItWas) {
  const QRect place(310, 220, 200, 240);
  QDockWidget* dock = addDock("Palette", 200);
  show(500);
  dock->setFloating(true);
  dock->setGeometry(place);
  window.hide();
  // The stored place must be the one from before the window was hidden, not this corner.
  dock->move(0, 0);  // Some desktops tell this of a hidden window.
  const std::string layout = window.saveLayout();

  CblMainWindow next(nullptr, "Bilder");
  next.restoreLayout(layout);
  auto* content = new QWidget;
  // The content needs less than the 200 x 240 points of `place`, so its minimum size doesn't alter
  // the restored geometry.
  content->setMinimumSize(150, 200);
  const QDockWidget* restored = next.addDock("Palette", "Palette", content, true);
  next.show();
  EXPECT_TRUE(restored->isFloating());
  EXPECT_EQ(restored->geometry(), place);
}

}  // namespace
