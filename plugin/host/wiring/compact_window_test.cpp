#include "host/wiring/compact_window.h"

#include <gmock/gmock.h>

#include <QComboBox>
#include <QDockWidget>

#include "dialoglibrary/qt_library.h"
#include "host/wiring/automatic.h"
#include "mainwindow/palette/control_palette.h"
#include "mainwindow/test_window.h"
#include "sharpen/filter_settings.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

using testing::ElementsAre;

enum Item {
  prescan = 1012,
  process = 1017,
  userMode = 1030,
  filter = 1032,
  scale = 1036,
  quality = 1043,
  outputWidth = 1044,
  unit = 1190
};

class WiredCompactWindow : public MainWindowTest {
 protected:
  WiredCompactWindow() {
    wireAutomatic(workbench, palette);
    wireCompactWindow(workbench, palette);
    window.resize(1000, 600);
    settle();
  }

  static CblDialog* find() {
    for (QWidget* each : QApplication::topLevelWidgets()) {
      if (each->isVisible() && each->windowTitle().startsWith("Brightlane v"))
        return dynamic_cast<CblDialog*>(each);
    }
    return nullptr;
  }
  CblDialog& open() {
    workbench.editPreferences([](PreferencesRecord& options) { options.Internal_IsInMARLDMode = true; });
    settle();
    return *find();
  }
  void settle() {
    waitForPreview();
    QTest::qWait(20);
  }
  bool hasPalette() const { return window.findChild<QDockWidget*>("palette")->isVisible(); }

  void choose(CblDialog& compact, int list, const std::string& text) {
    auto* box = item<QComboBox>(compact, list);
    const int entry = box->findText(QString::fromStdString(text), Qt::MatchStartsWith);
    ASSERT_GE(entry, 0) << text;
    box->setCurrentIndex(entry);
    emit box->activated(entry);
    settle();
  }

  const RunningQtLibrary library;
  PaletteLinks& palette = addControlPalette(workbench);
};

TEST_F(WiredCompactWindow, StandsInForPaletteAndToolsUntilTheUserWantsThemBack) {
  EXPECT_FALSE(find());
  const int width = window.width();
  open();
  EXPECT_FALSE(hasPalette());
  EXPECT_LT(window.width(), width);
  EXPECT_FALSE(commands.run(command::deleteFrame));
  EXPECT_TRUE(commands.run(command::rotate));

  window.hide();
  EXPECT_FALSE(find()) << "the light table hides the main window";
  window.show();
  settle();
  ASSERT_TRUE(find());
  choose(*find(), userMode, "Standard");
  EXPECT_FALSE(find());
  EXPECT_TRUE(hasPalette());
  EXPECT_EQ(window.width(), width);
  EXPECT_FALSE(workbench.preferences().Internal_IsInMARLDMode);
}

TEST_F(WiredCompactWindow, TheFrameTakesWhatTheWindowCanShow) {
  struct Case {
    int resolution, fitting;
    float scaleX, scaleY, fittingScale;
  };
  CblDialog& compact = open();
  for (const Case& each : {Case{110, 72, 100, 100, 100},
                           {111, 150, 10, 20, 25},
                           {224, 150, 60, 80, 70},
                           {225, 300, 100, 100, 100},
                           {600, 300, 500, 300, 400}}) {
    workbench.editFrame([&](FrameSettings& frame) {
      frame.resolution = std::int16_t(each.resolution);
      frame.scaleX = each.scaleX;
      frame.scaleY = each.scaleY;
    });
    settle();
    const FrameSettings& frame = workbench.frame();
    EXPECT_THAT(std::tuple(frame.resolution, frame.scaleX, frame.scaleY),
                testing::FieldsAre(each.fitting, each.fittingScale, each.fittingScale));
    EXPECT_THAT(getDlgItemText(compact, quality), testing::HasSubstr(std::to_string(each.fitting) + " dpi"));
  }
}

TEST_F(WiredCompactWindow, EveryControlReachesTheFrame) {
  CblDialog& compact = open();
  workbench.runPrescan();
  EXPECT_FALSE(compact.findItem(process)->isEnabled());
  settle();
  const auto tones = workbench.frame().toneBlocks;
  choose(compact, quality, "WEB");
  choose(compact, filter, "Entrasterung");
  QTest::keyClick(compact.findItem(scale), Qt::Key_Right);
  settle();
  EXPECT_EQ(workbench.frame().resolution, 72);
  EXPECT_EQ(workbench.frame().filterMode, EblFilterMode::autoDescreenIntense);
  EXPECT_EQ(workbench.frame().scaleX, 200);
  EXPECT_EQ(getDlgItemText(compact, outputWidth), "6.1");
  click(compact, unit);
  settle();
  EXPECT_EQ(workbench.preferences().General_Measure_Units, MeasureUnit::inch);
  EXPECT_EQ(getDlgItemText(compact, outputWidth), "2.4");
  commands.run(command::rotate);
  settle();
  EXPECT_EQ(getDlgItemText(compact, outputWidth), "1.6");

  EXPECT_EQ(workbench.frame().toneBlocks, tones);
  dragOnPreview({1.2, 0.8}, {0.9, 0.5});
  EXPECT_NE(workbench.frame().toneBlocks, tones) << "the automatic follows the frame";
  EXPECT_EQ(workbench.frames().size(), 1U);
}

}  // namespace
