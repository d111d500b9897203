#include "colorcorrection/ui/grey/grey_dialog.h"

#include <gmock/gmock.h>

#include <QTabBar>

#include "colorcorrection/ui/wheel/step_bar.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/test_workbench.h"

namespace {

using Dialog = GreyConversionDialog;
constexpr int blue = 2;

class GreyDialog : public testing::Test {
 protected:
  GreyDialog() { bench.frameList.front().colorMode = FrameColorMode::oneChannel; }
  GreyConversionSettings stored() { return loadGreyConversionSettings(bench.appStore()); }

  TestWorkbench bench;
};

TEST_F(GreyDialog, ThePreviewFollowsAndOkLeavesTheFrameGrey) {
  const FrameSettings before = bench.frame();
  Dialog dialog(bench);
  dialog.show();
  bench.dragOnPreview({{0, 0}});
  auto* strip = item<StepBar>(dialog, Dialog::firstStrip + blue);
  EXPECT_TRUE(strip->isMarked());
  QTest::mouseClick(strip, Qt::LeftButton, Qt::ShiftModifier, {10, strip->height() - 5});
  EXPECT_TRUE(QTest::qWaitFor([&] { return bench.reloads > 0; }));
  EXPECT_EQ(greyBrightness(stored(), blue), 10);

  click(dialog, Dialog::colorPreview);
  typeText(dialog, Dialog::firstValue, "-25");
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(getDlgItemInt(dialog, Dialog::firstValue), 0);
  EXPECT_EQ(bench.frame().colorMode, FrameColorMode::color);

  auto* modes = dialog.findChild<QTabBar*>();
  QTest::mouseClick(modes, Qt::LeftButton, {}, modes->tabRect(0).center());
  click(dialog, Dialog::weightsBar);
  click(dialog, okCommand);
  EXPECT_EQ(stored().mode, GreyMode::weights);
  EXPECT_THAT(stored().weights, testing::ElementsAre(0.05, 0.84, 0.11));
  EXPECT_EQ(bench.frame(), before);
}

TEST_F(GreyDialog, CancelBringsBackEvenAModeThatIsNotOffered) {
  ASSERT_TRUE(saveGreyConversionSettings(bench.appStore(), {.mode = GreyMode::twelveSectors}));
  const GreyConversionSettings before = stored();
  Dialog dialog(bench);
  dialog.show();
  typeText(dialog, Dialog::firstValue, "40");
  dialog.sendCommand(undoCommand);
  EXPECT_TRUE(QTest::qWaitFor([&] { return stored().mode == GreyMode::sixSectors; }));
  click(dialog, Dialog::cancelButton);
  EXPECT_EQ(stored(), before);
}

TEST_F(GreyDialog, StaysClosedWhileGreyIsOneChannel) {
  bench.options.Special_Colour_Filter = 2;
  whenDialogOpens([](CblDialog& question) { question.sendCommand(cancelCommand); });
  runGreyConversionDialog(bench);
  EXPECT_EQ(bench.options.Special_Colour_Filter, 2);
}

}  // namespace
