#include "host/wiring/fixed_pipette.h"

#include <QDockWidget>

#include "host/wiring/tones.h"
#include "mainwindow/test_window.h"

namespace {

using WiredPipette = MainWindowTest;

TEST_F(WiredPipette, CoversThePictureOnlyWhereDialogsWouldCoverIt) {
  auto *upper = new QWidget, *lowest = new QWidget;
  lowest->setMinimumHeight(270);
  workbench.shell().addPanel("upper", "Upper", upper, true);
  workbench.shell().addPanel("lowest", "Lowest", lowest, true);
  wireFixedPipette(workbench, wireTones(workbench));
  auto* dock = window.findChild<QDockWidget*>("fixedPipette");
  QTest::qWait(400);  // Until then the window may still be fitted to its screen, which is lower than these.
  for (const auto& [upperHeight, floats] : {std::pair(620, false), std::pair(300, true)}) {
    upper->setFixedHeight(upperHeight);
    QTest::qWait(10);
    window.resize(700, upperHeight + 380);
    waitForPreview();
    workbench.setMeasuringPoints({{0.1, 0.1}, {0.2, 0.2}, {0.3, 0.3}});
    waitForPreview();
    EXPECT_EQ(dock->isFloating(), floats);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dock->visibleRegion().isEmpty(); }));
    dock->close();
    EXPECT_TRUE(workbench.measuringPoints().empty());
  }
}

}  // namespace
