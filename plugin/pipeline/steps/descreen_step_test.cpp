/*
 * Runs whole orders with a drawn printing screen and measures how much of it is left in the
 * result. Other tests compare a detail with the same part of the whole picture, or break a run off
 * by a cancel or a full disk and look for leftovers. The test picture repeats its dots every 4
 * pixels, which at 100 pixels per inch is the 25 lines that the orders name.
 */
#include "pipeline/steps/descreen_step.h"

#include <filesystem>

#include "pipeline/deliver_to_file.h"
#include "pipeline/detail_road.h"
#include "pipeline/test_orders.h"
#include "sharpen/descreen/test_screen.h"
#include "sharpen/filter_settings.h"

namespace {

using Byte = std::uint8_t;

class FilterRun : public RoadTest {
 protected:
  /// 25 lines per inch, darker in the left half.
  RunOrder print() {
    RunOrder order = orderFor(
        drawLevels<Byte>(120, 90, 3, [&](int x, int y, int) { return screen_.at(x, y) / (x < 60 ? 3 : 1); }));
    order.frame.inputScreen = 25;
    return order;
  }
  const TestScreen screen_{4};
};

// Each written file is read back with the unfiltered order, so the measured screen is what the
// file holds.
TEST_F(FilterRun, EveryFilterGivesAFileAndDescreeningTakesTheScreenOut) {
  const RunOrder plain = print();
  RunOrder order = plain;
  const double before = screen_.amplitudeIn(run<Byte>(order));
  for (const EblFilterMode mode : offeredFilterModes(AutoSharpenLevels{3, 3}, true)) {
    pickFilterMode(order.frame, mode);
    std::filesystem::remove(at("out.tif"));
    ASSERT_TRUE(deliverToFile(order, {at("out.tif")}, progress_).isDone()) << int(mode);
    RunOrder written = plain;
    written.image = openSourceImage(at("out.tif"), written.settings);
    const double left = screen_.amplitudeIn(run<Byte>(written)) / before;
    // Works in both directions: a descreening filter must leave less than 3 percent of the screen,
    // and any other filter must not take it out by accident.
    EXPECT_EQ(left < 0.03, descreens(order.frame)) << int(mode) << ": " << left;
  }
}

TEST_F(FilterRun, UsualScreensGoAtEveryResolution) {
  for (const auto& [perInch, lines] :
       {std::pair(2400, 60), {2400, 200}, {1600, 60}, {700, 60}, {300, 60}, {300, 133}, {200, 85}}) {
    // The dots are from 40 pixels apart, at 2400 and 60, down to about 2.35, at 200 and 85.
    const TestScreen screen{double(perInch) / lines, 45};
    const auto print = drawLevels<Byte>(500, 500, 1, [&](int x, int y, int) { return screen.at(x, y); });
    RunOrder order = orderFor(print, "print.tif", perInch);
    pickFilterMode(order.frame, EblFilterMode::autoDescreen);
    EXPECT_LT(screen.amplitudeIn(run<Byte>(order)) / screen.amplitudeIn(print), 0.03)
        << perInch << ", " << lines;
  }
}

TEST_F(FilterRun, ScaledAndTurnedTheEdgesStayStraight) {
  RunOrder order = print();
  pickFilterMode(order.frame, EblFilterMode::autoDescreen);
  order.frame.scaleX = order.frame.scaleY = 66.7f;
  order.frame.quarterTurns = 1;
  const auto image = run<Byte>(order);
  // 120 by 90 pixels at 66.7 percent are 80 by 60, and the quarter turn swaps them. The edge
  // between the halves, at column 60 before, is now row 40.
  ASSERT_EQ((PixelSize{image.width(), image.rows()}), (PixelSize{60, 80}));
  for (int x = 4; x < 56; ++x) {
    // The dark half has a third of the light, so its mean is 127 / 3, about 42. The loop leaves
    // out 4 columns at each side, where the filter meets the border.
    EXPECT_NEAR(sampleAt(image, x, 35), 42, 6);
    EXPECT_NEAR(sampleAt(image, x, 45), 127, 6);
  }
}

TEST_F(FilterRun, WholePictureStepsLeaveNothingAfterACancelAtAnyMomentOrOnAFullDisk) {
  using enum EblFilterMode;
  for (const EblFilterMode mode : {none, autoDescreen, autoDescreenKeepText}) {
    RunOrder order = print();
    pickFilterMode(order.frame, mode);
    // Without a descreening filter, adaptive contrast supplies the step that needs the whole
    // picture.
    order.frame.adaptiveContrastOn = mode == none;
    {
      const FullDisk full(20'000);
      EXPECT_THROW(prepareImageRun(order, progress_), WorkFailed) << int(mode);
    }
    // Each round cancels one report later than the last. The loop ends when a run makes too few
    // reports to reach that moment and so finishes.
    for (int moment = 0;; ++moment) {
      int reports = 0;
      Progress progress([&](const ProgressState&) {
        if (reports++ == moment) progress.cancel();
      });
      const Outcome outcome = deliverToFile(order, {at("out.tif")}, progress);
      EXPECT_FALSE(outcome.hasFailed()) << outcome.reason;
      // `remove` tells whether there was a file: there must be one after a finished run and none
      // after a cancelled one.
      EXPECT_EQ(std::filesystem::remove(at("out.tif")), outcome.isDone());
      if (outcome.isCancelled()) continue;
      // Shows that at least the first two reports were really cancelled, so the loop did test
      // something.
      EXPECT_GT(moment, 1) << int(mode);
      break;
    }
  }
}

TEST_F(FilterRun, ADetailIsWhatTheFileHoldsAndIsReadOnce) {
  RunOrder order = print();
  pickFilterMode(order.frame, EblFilterMode::descreenAndUnsharpMask);
  order.frame.adaptiveContrastOn = 1;
  order.frame.usmStrength = 300;
  const auto whole = run<Byte>(order);

  const DetailRoad road(order);
  FrameSettings detail = order.frame;
  detail.setScanRect({0.2001, 0.1001, 0.8, 0.7});
  detail.usmStrength = 0;
  const auto unsharpened = readAllRows<Byte>(*road(detail, progress_));
  // With the file gone, the next call can succeed only from what the road kept of the first, and a
  // change of sharpening alone must not need more.
  std::filesystem::remove(order.image.path);
  detail.usmStrength = 300;
  const auto part = readAllRows<Byte>(*road(detail, progress_));
  EXPECT_FALSE(part == unsharpened);
  // The detail begins at pixel 20, 10 of the whole. Its outer 20 pixels are left out, since
  // filters see other neighbours there.
  for (int y = 20; y < 50; ++y)
    for (int x = 20; x < 60; ++x)
      ASSERT_EQ(sampleAt(part, x, y), sampleAt(whole, x + 20, y + 10)) << x << ", " << y;

  detail.toneBlocks[0].contrast = 20;
  EXPECT_THROW(road(detail, progress_), WorkFailed) << "other tones need the file again";
}

TEST_F(FilterRun, ADetailThatBeginsWithABlockFindsTextWhereTheFileDoes) {
  // Strokes 3 pixels wide stand for text at the left, and the screen fills the right beyond a
  // slanting border.
  RunOrder order = orderFor(drawLevels<Byte>(300, 260, 1, [&](int x, int y, int) {
    return x + y / 3 > 215 ? screen_.at(x, y) : y % 30 < 22 && x % 15 < 3 ? 0.05 : 1;
  }));
  order.frame.inputScreen = 25;
  order.frame.descreenKeepEdges = order.frame.descreenKeepText = 1;
  pickFilterMode(order.frame, EblFilterMode::descreen);
  const auto whole = run<Byte>(order);
  order.frame.setScanRect({0.6801, 0.3401, 2.0, 1.9});
  const auto part = run<Byte>(order);
  // These are columns 143 to 192 and rows 109 to 148 of the whole. The border crosses them, from
  // column 180 in the top row to 167 in the last, so both text and screen are compared.
  for (int y = 75; y < 115; ++y)
    for (int x = 75; x < 125; ++x)
      ASSERT_EQ(sampleAt(part, x, y), sampleAt(whole, x + 68, y + 34)) << x << ", " << y;
}

}  // namespace
