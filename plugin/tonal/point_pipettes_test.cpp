/*
 * Tests the pipettes on a colour frame with default settings. Clicks go through
 * applyPipetteMeasurement, and most results are read back through the finished gradation tables,
 * so block values and fixpoints are checked together.
 */
#include "tonal/point_pipettes.h"

#include <gtest/gtest.h>

#include "settings/frames/frame_defaults.h"

namespace {

using Color = std::array<std::uint8_t, 3>;

class PointPipettes : public testing::Test {
 protected:
  PointPipettes() {
    setDefaultFrameSettings(frame, {.imageWidth = 1, .imageHeight = 1}, true);
    frame.colorMode = FrameColorMode::color;
    // A copy of the untouched master block, which the tests also compare with the red one.
    neutral = frame.toneBlocks[0];
  }

  bool click(PointPipette pipette, Color color, bool keepsColorCast = false) {
    return applyPipetteMeasurement(frame, {pipette, color, {0.5, 0.5}, keepsColorCast}, targets);
  }
  Color corrected(Color color) const {
    // Colour index 0 belongs to tone block 1, as block 0 is the master.
    for (int channel = 0; channel < 3; ++channel)
      color[channel] = buildGradationTable(channel + 1, frame, ToneConditions())[color[channel]];
    return color;
  }

  FrameSettings frame;
  PipetteTargets targets;
  ChannelCurveBlock neutral;
};

TEST_F(PointPipettes, BlackAndWhiteGoToTheirTargets) {
  ASSERT_TRUE(click(PointPipette::black, {20, 30, 40}));
  ASSERT_TRUE(click(PointPipette::white, {240, 220, 200}));
  EXPECT_EQ(corrected({20, 30, 40}), (Color{5, 5, 5}));
  EXPECT_EQ(corrected({240, 220, 200}), (Color{250, 250, 250}));
  EXPECT_EQ(frame.toneBlocks[0], neutral);
}

TEST_F(PointPipettes, PointsStayApartAndMayKeepTheCast) {
  ASSERT_TRUE(click(PointPipette::white, {240, 220, 200}, true));
  // The white click has put all highlights at 240, so red's 250 is held back to 220, a distance of
  // 20.
  ASSERT_TRUE(click(PointPipette::black, {250, 10, 10}));
  EXPECT_EQ(frame.toneBlocks[3].highlight, 240);
  EXPECT_EQ(frame.toneBlocks[1].shadow, 220);
}

TEST_F(PointPipettes, GreyNegativeEditsTheMaster) {
  frame.colorMode = FrameColorMode::oneChannel;
  frame.invert = 1;
  // Inverted, 153 becomes 102, the last level accepted without a question, and 152 becomes 103.
  // For white, 103 becomes 152, just below the limit of 153.
  EXPECT_FALSE(isImplausiblePoint(frame, {PointPipette::black, {153, 153, 153}}));
  EXPECT_TRUE(isImplausiblePoint(frame, {PointPipette::black, {152, 152, 152}}));
  EXPECT_TRUE(isImplausiblePoint(frame, {PointPipette::white, {103, 103, 103}}));
  ASSERT_TRUE(click(PointPipette::black, {245, 235, 225}));
  EXPECT_EQ(frame.toneBlocks[0].shadow, 20);
  EXPECT_EQ(frame.toneBlocks[1], neutral);
}

TEST_F(PointPipettes, NeutralPointsBecomeGreyUnlessTheyCross) {
  ASSERT_TRUE(click(PointPipette::neutral, {110, 100, 90}));
  EXPECT_EQ(corrected({110, 100, 90}), (Color{100, 100, 100}));

  const FrameSettings before = frame;
  // Red would have to rise from 100 to the mean 106, while the first point takes the higher 110
  // down to 100: the curve would have to fall.
  EXPECT_FALSE(click(PointPipette::neutral, {100, 100, 120}));
  EXPECT_EQ(frame, before);

  targets.grey = 20;
  ASSERT_TRUE(click(PointPipette::neutral, {180, 190, 200}));
  EXPECT_EQ(corrected({180, 190, 200}), (Color{204, 204, 204}));

  ASSERT_TRUE(click(PointPipette::white, {255, 255, 255}));
  // The white click has removed the neutral points, which leaves the scaling to 250: 110 * 250 /
  // 255 is about 108.
  EXPECT_NEAR(corrected({110, 100, 90})[0], 108, 1);
}

}  // namespace
