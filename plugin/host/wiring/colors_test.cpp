#include "host/wiring/colors.h"

#include "colorcorrection/ui/grey/grey_dialog.h"
#include "colorcorrection/ui/selective/selective_dialog.h"
#include "mainwindow/preview/preview_zoom.h"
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

TEST_F(WiredColors, ACancelledConversionToGreyChangesNoFilter) {
  wireColors(workbench);
  PictureWork work = session.document().work();
  work.frames.front().colorMode = FrameColorMode::oneChannel;
  work.settings.greyFilter = 2;  // New pictures begin with white.
  workbench.takeWork(work);
  const auto skyLevel = [&] {
    waitForPreview();
    return workbench.preview().corrected->color(20, 10).green;
  };
  whenDialogOpens([&](CblDialog& question) {
    whenDialogOpens([&](CblDialog& dialog) {
      const int plain = skyLevel();
      for (int color = 0; color < 6; ++color)
        typeText(dialog, GreyConversionDialog::firstValue + color, "60");
      EXPECT_LT(skyLevel(), plain);
      dialog.sendCommand(cancelCommand);
    });
    clickText(question, "Ja");
  });
  ASSERT_TRUE(commands.run(command::greyConversion));
  EXPECT_EQ(session.document().ownSettings().greyFilter, 2);
  EXPECT_EQ(session.runSettings().picture.greyFilter, 0);
}

TEST_F(WiredColors, TheAutomaticSaturationMeasuresTheWholeFrameWhateverTheZoomShows) {
  wireColors(workbench);
  const auto measure = [&] {
    decltype(FrameSettings::sixColorShift) shift;
    whenDialogOpens([&](CblDialog& dialog) {
      click(dialog, SelectiveCorrectionDialog::automaticCheck);
      shift = workbench.frame().sixColorShift;
      dialog.sendCommand(cancelCommand);
    });
    commands.run(command::selectiveColor);
    return shift;
  };
  const auto unzoomed = measure();
  EXPECT_NE(unzoomed, workbench.frame().sixColorShift);
  workbench.zoom().zoomToImageRect({0.05, 0.05, 0.1, 0.1});
  waitForPreview();
  const auto zoomed = measure();
  for (std::size_t hue = 0; hue < zoomed.size(); ++hue) EXPECT_NEAR(zoomed[hue], unzoomed[hue], 3) << hue;
}

}  // namespace
