/*
 * Checks the grey dialog against a bench whose frame is grey: what the preview is given, what
 * reaches the stores, and what becomes of frame and filter after OK and Cancel. The fixture's
 * tryOut records the latest trial in shown, which is empty once a trial has ended.
 */
#include "colorcorrection/ui/grey/grey_dialog.h"

#include <gmock/gmock.h>

#include <QTabBar>

#include "colorcorrection/ui/wheel/step_bar.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "workbench/test_workbench.h"

namespace {

using Grey = GreyConversionDialog;
constexpr int pureBlue = 2;

class GreyDialog : public testing::Test {
 protected:
  GreyDialog() { bench.frameList.front().colorMode = FrameColorMode::oneChannel; }
  GreyConversionSettings stored() { return loadGreyConversionSettings(bench.appStore()); }

  TestWorkbench bench;
  std::optional<GreyConversionSettings> shown;
  const GreyTrial tryOut = [this](const auto& settings) { shown = settings; };
};

TEST_F(GreyDialog, ThePreviewFollowsAndOkLeavesTheFrameGrey) {
  const FrameSettings before = bench.frame();
  Grey dialog(bench, tryOut);
  dialog.show();
  // The pipette reads the bench picture at this point, and the blue strip has to be marked for it.
  bench.dragOnPreview({{0, 0}});
  auto* strip = item<StepBar>(dialog, Grey::firstStrip + pureBlue);
  EXPECT_TRUE(strip->isMarked());
  QTest::mouseClick(strip, Qt::LeftButton, Qt::ShiftModifier, {10, strip->height() - 5});
  EXPECT_EQ(greyBrightness(shown.value(), pureBlue), 10);
  // The step has reached the trial but not the store, which waits for OK.
  EXPECT_EQ(greyBrightness(stored(), pureBlue), 0);

  click(dialog, Grey::colorPreview);
  typeText(dialog, Grey::firstValue, "-25");
  dialog.sendCommand(undoCommand);
  // firstValue belongs to red, so the 10 given to blue plays no part: red goes from -25 back to 0.
  EXPECT_EQ(getDlgItemInt(dialog, Grey::firstValue), 0);
  // A second Undo takes back the first, so red is at -25 again before the reset; otherwise the -25
  // expected below could not come back.
  dialog.sendCommand(undoCommand);
  doubleClick(dialog.findItem(Grey::resetButton));
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(getDlgItemInt(dialog, Grey::firstValue), -25);
  // The colour preview is no undoable change, so it is still on after all these steps.
  EXPECT_EQ(bench.frame().colorMode, FrameColorMode::color);

  auto* modes = dialog.findChild<QTabBar*>();
  QTest::mouseClick(modes, Qt::LeftButton, {}, modes->tabRect(0).center());
  click(dialog, Grey::weightsBar);
  click(dialog, okCommand);
  EXPECT_EQ(stored().mode, GreyMode::weights);
  EXPECT_THAT(stored().weights, testing::ElementsAre(0.05, 0.84, 0.11));
  // The preview was still checked at OK, and yet the frame has to be grey again.
  EXPECT_EQ(bench.frame(), before);
}

TEST_F(GreyDialog, CancelLeavesEvenAModeThatIsNotOffered) {
  ASSERT_TRUE(saveGreyConversionSettings(bench.appStore(), {.mode = GreyMode::twelveSectors}));
  const GreyConversionSettings before = stored();
  // Registered beforehand, because the modal call below returns only when the dialog is closed.
  whenDialogOpens([&](CblDialog& dialog) {
    typeText(dialog, Grey::firstValue, "40");
    dialog.sendCommand(undoCommand);
    // Even the state that Undo restores has the replacement mode, while the store keeps the one
    // that isn't offered.
    EXPECT_EQ(shown.value().mode, GreyMode::sixSectors);
    click(dialog, Grey::cancelButton);
  });
  runGreyConversionDialog(bench, tryOut);
  EXPECT_EQ(stored(), before);
  // The run ends by calling tryOut with nothing, which empties shown.
  EXPECT_FALSE(shown);
}

TEST_F(GreyDialog, ALookAtAFinishedPictureChangesNothingForNewOnes) {
  const GreyConversionSettings newest{.mode = GreyMode::weights, .weights = {0, 0, 1}};
  // The picture's own store differs from the one for new pictures. If OK saved unchanged values,
  // the newest weights would be overwritten with the picture's.
  ASSERT_TRUE(saveGreyConversionSettings(bench.deviceStore(), {.mode = GreyMode::weights}) &&
              saveGreyConversionSettings(bench.appStore(), newest));
  Grey dialog(bench, tryOut);
  dialog.show();
  click(dialog, okCommand);
  EXPECT_EQ(stored().weights, newest.weights);
}

TEST_F(GreyDialog, StaysClosedWhileGreyIsOneChannel) {
  bench.options.Special_Colour_Filter = 2;
  whenDialogOpens([](CblDialog& question) { question.sendCommand(cancelCommand); });
  runGreyConversionDialog(bench, tryOut);
  EXPECT_EQ(bench.options.Special_Colour_Filter, 2);
}

TEST_F(GreyDialog, OnlyOkLeavesTheFilterForGreyWhite) {
  for (const int end : {int(Grey::cancelButton), int(okCommand)}) {
    // Set anew in each round, since a round that ends with OK leaves 0.
    bench.options.Special_Colour_Filter = 2;
    whenDialogOpens([end](CblDialog& question) {
      // The handler for the second dialog has to be in place before the click on the answer, which
      // opens that dialog.
      whenDialogOpens([end](CblDialog& dialog) { click(dialog, end); });
      clickText(question, "Ja");
    });
    runGreyConversionDialog(bench, tryOut);
    EXPECT_EQ(bench.options.Special_Colour_Filter, end == okCommand ? 0 : 2);
  }
}

}  // namespace
