/*
 * Drives the dialog with simulated clicks and keys and checks the frame behind it: which tone
 * points a cast reaches, what Undo and Cancel restore, that opening and OK alone change nothing,
 * and how Tab moves.
 */
#include "colorcorrection/ui/global/global_dialog.h"

#include <gmock/gmock.h>

#include "colorcorrection/ui/global/cast_wheel.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/test_workbench.h"

namespace {

using Global = GlobalCorrectionDialog;
using testing::ElementsAre;

TEST(GlobalDialog, EachRangeKeepsItsOwnCastUntilAllAreSelected) {
  TestWorkbench bench;
  bench.options.General_Colour_Model_RGB = true;
  const FrameSettings before = bench.frame();
  int stepSize = 0;
  Global dialog(bench, stepSize);
  dialog.show();
  // A reference, so each expectation below sees the frame as it is by then.
  const auto& redOffsets = bench.frame().toneAdjust[1];
  CastWheel& wheel = *item<CastWheel>(dialog, Global::wheel);

  click(dialog, Global::firstRange + 1);
  // Two points from the right edge is beside the disc, which keeps 14 points free, and at hue 0. A
  // short click there is a single step towards red.
  QTest::mouseClick(&wheel, Qt::LeftButton, {}, {wheel.width() - 2, wheel.height() / 2});
  EXPECT_THAT(redOffsets, ElementsAre(0, 0, 0, 1, 0, 0, 0));
  EXPECT_EQ(getDlgItemText(dialog, Global::firstLevel + 4), "127");

  click(dialog, Global::firstRange);
  EXPECT_EQ(getSliderPos(dialog, Global::firstSlider), 0);
  QTest::keyClick(dialog.findItem(Global::firstSlider), Qt::Key_End);
  // The quarter tones set index 4 to 50 and index 5 to half of that, while the half tones at index
  // 3 keep their 1.
  EXPECT_THAT(redOffsets, ElementsAre(0, 0, 0, 1, 50, 25, 0));
  click(dialog, Global::allRanges);
  // The sliders still say 50, and selecting all ranges applies that to each of them instead of
  // reading the frame.
  EXPECT_THAT(redOffsets, ElementsAre(0, 25, 50, 50, 50, 25, 0));

  doubleClick(dialog.findItem(resetCommand));
  EXPECT_FALSE(hasGlobalCorrection(bench.frame()));
  dialog.sendCommand(undoCommand);
  // Undo has to restore the sliders' values too, not just the frame.
  EXPECT_THAT(wheel.positions(), ElementsAre(50, 0, 0));
  click(dialog, cancelCommand);
  EXPECT_EQ(bench.frame(), before);
}

TEST(GlobalDialog, OpeningItChangesNothing) {
  TestWorkbench bench;
  // Applied with step size 0 but opened with 2: the differing step size alone must not alter the
  // frame.
  applyCastSliders(bench.frameList.front(), {{40, 0, -3}, 0});
  const FrameSettings before = bench.frame();
  int stepSize = 2;
  Global dialog(bench, stepSize);
  dialog.show();
  EXPECT_EQ(getSliderPos(dialog, Global::firstSlider), 40);
  click(dialog, okCommand);
  EXPECT_EQ(bench.frame(), before);
}

TEST(GlobalDialog, TabLeadsFromNumberToNumber) {
  TestWorkbench bench;
  int stepSize = 0;
  Global dialog(bench, stepSize);
  dialog.show();
  dialog.findItem(Global::firstNumber)->setFocus();
  // Two arrows and a slider lie between the numbers, and Tab has to pass over them.
  QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
  EXPECT_EQ(dialog.focusWidget(), dialog.findItem(Global::firstNumber + 1));
}

}  // namespace
