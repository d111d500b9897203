#include "host/wiring/colors.h"

#include "colorcorrection/ui/grey/grey_dialog.h"
#include "mainwindow/test_window.h"
#include "widgets/dialog_driver.h"

namespace {

using WiredColors = MainWindowTest;

TEST_F(WiredColors, GreyOnTrialShowsOnThePreviewButInNoFile) {
  wireColors(workbench);
  workbench.editFrame([](FrameSettings& frame) { frame.colorMode = FrameColorMode::oneChannel; });
  const auto skyLevel = [&] {
    waitForPreview();
    return workbench.preview().corrected->color(20, 10).green;
  };
  const auto forFiles = [&] { return session.orderFor(workbench.frame()).records.greyConversion; };
  const int plain = skyLevel();
  const GreyConversionSettings stored = forFiles();
  whenDialogOpens([&](CblDialog& dialog) {
    for (int color = 0; color < 6; ++color) typeText(dialog, GreyConversionDialog::firstValue + color, "60");
    EXPECT_LT(skyLevel(), plain);
    EXPECT_EQ(forFiles(), stored);
    dialog.sendCommand(cancelCommand);
  });
  ASSERT_TRUE(commands.run(command::greyConversion));
  EXPECT_EQ(skyLevel(), plain);
}

}  // namespace
