#include "settings/frames/output_size.h"

#include <gmock/gmock.h>

#include "settings/frames/channel_selection.h"
#include "settings/frames/six_color_shift.h"

namespace {

using testing::ElementsAre;

class OutputSize : public testing::Test {
 protected:
  OutputSize() { setDefaultFrameSettings(frame, frameSurroundingsOf(device), false); }

  DeviceDescription device = describeDevice({.path = "",
                                             .width = 1001,
                                             .height = 605,
                                             .widthInches = 1001 / 300.0,
                                             .heightInches = 605 / 300.0,
                                             .resolution = 300,
                                             .mode = {}});
  FrameSettings frame;
};

TEST_F(OutputSize, OffersResolutionsAroundThePicturesOwn) {
  EXPECT_THAT(device.resolutions, ElementsAre(50, 100, 200, 300, 400, 800, 1500));
  EXPECT_THAT(resolutionSteps(40, 40), ElementsAre(40));
  EXPECT_THAT(resolutionSteps(100, 100), ElementsAre(50, 100, 200, 400, 500));
  EXPECT_EQ(resolutionSteps(4000, 4000).back(), 4000);
}

TEST_F(OutputSize, FollowsResolutionScaleAndTurn) {
  EXPECT_EQ(frameGeometry(frame, device).delivered, (PixelSize{1001, 605}));
  frame.resolution = 600;
  frame.scaleY = 400;
  frame.quarterTurns = 3;
  EXPECT_EQ(frameGeometry(frame, device).delivered, (PixelSize{4840, 2002}));
  computeOutputImageSize(frame, device);
  EXPECT_EQ(frame.pixelWidth, 2002);
  EXPECT_EQ(frame.sourceResolutionX, 800);
  EXPECT_EQ(frame.effectiveScaleX, 75);
  EXPECT_EQ(frame.sourceResolutionY, 1500);
  frame.keepPixelCount = 1;
  EXPECT_EQ(frameGeometry(frame, device).delivered, (PixelSize{605, 1001}));
}

TEST_F(OutputSize, GivesLineArtRowsOfWholeBytes) {
  frame.bitDepth = 1;
  EXPECT_EQ(frameGeometry(frame, device).delivered, (PixelSize{1000, 605}));
  frame.quarterTurns = 1;
  EXPECT_EQ(frameGeometry(frame, device).delivered.width, 600);
}

TEST_F(OutputSize, KeepsToTheStepsAndMarginsOfAScanner) {
  device.resolutions = {100};
  device.scale = {.step = 5, .isExact = false};
  device.margins = {.left = 0.5, .right = device.width - 2.5, .top = 9};
  applyFixedFrameMargins(frame, device);
  frame.resolution = 100;
  frame.scaleX = 123.4f;
  computeOutputImageSize(frame, device);
  EXPECT_EQ(frame.stepScaleXPercent, 120);
  EXPECT_EQ(frame.sourcePixelLeft, 60);
  EXPECT_EQ(frame.pixelWidth, 240);
  EXPECT_EQ(frame.scanHeight, device.height) << "margins that leave nothing don't count";
}

TEST_F(OutputSize, RefusesWhatIsTooLarge) {
  device.width = device.height = 200;
  frame.bitDepth = 16;
  const auto problemOf = [&](int width, int height) {
    frame.setUprightRect({0, 0, width / 300.0, height / 300.0});
    return checkOutputSize(frame, device);
  };
  EXPECT_EQ(problemOf(20000, 20000), SizeProblem::none);
  EXPECT_EQ(problemOf(30000, 30000), SizeProblem::tooLarge);
  EXPECT_EQ(problemOf(32768, 100), SizeProblem::tooWide);
  frame.quarterTurns = 1;
  EXPECT_EQ(problemOf(32768, 100), SizeProblem::tooHigh);
}

TEST(SixColorShift, LiftsPaleHuesAndCalmsStrongOnes) {
  EXPECT_THAT(computeSixCorrectionValues({20, 40, 100, 0, 50, 39}, 0), ElementsAre(30, 0, -25, 200, -5, 1));
}

}  // namespace
