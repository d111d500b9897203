/*
 * Checks the global correction on frames whose curves start out straight, so that each expected
 * level is the starting level plus a shift. Sliders go in through `applyCastSliders`, are read
 * back by `slidersOfFrame` and are taken out by `resetGlobalCorrection`, with edits to the points
 * in between. The last test needs no frame and compares slider positions with hues.
 */
#include "colorcorrection/global_correction.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

FrameSettings straightFrame(std::uint8_t ranges) {
  FrameSettings frame;
  for (ChannelCurveBlock& block : frame.toneBlocks) block.outputLevels = {0, 32, 64, 128, 192, 224, 255};
  frame.globalCorrectionSetting = ranges;
  return frame;
}

TEST(GlobalCorrection, MovesThePointsOfTheSelectedRanges) {
  // No selected range counts as all of them, as in the last case: -7 in half steps moves the
  // points by -3 and the half points by -1.
  const struct {
    std::uint8_t ranges;
    CastSliders sliders;
    std::array<std::int16_t, 7> red;
  } cases[]{{2, {{50, 0, 0}, 0}, {0, 32, 64, 178, 192, 224, 255}},
            {1, {{50, 0, 0}, 0}, {0, 32, 64, 128, 242, 249, 255}},
            {1, {{50, 0, 0}, 2}, {0, 32, 64, 128, 204, 230, 255}},
            {0, {{-7, 0, 0}, 1}, {0, 31, 61, 125, 189, 223, 255}}};
  for (const auto& [ranges, sliders, red] : cases) {
    FrameSettings frame = straightFrame(ranges);
    // The second call must replace this correction, not add to it: red ends at 128 + 50 = 178, and
    // green is back at the untouched block 0.
    applyCastSliders(frame, {{13, -20, 5}, 0});
    applyCastSliders(frame, sliders);
    EXPECT_EQ(frame.toneBlocks[1].outputLevels, red);
    EXPECT_EQ(frame.toneBlocks[2], frame.toneBlocks[0]);
  }
}

TEST(GlobalCorrection, StaysOnTopOfLaterEditsAndIsTakenOutAgain) {
  FrameSettings frame = straightFrame(1);
  applyCastSliders(frame, {{40, 0, -8}, 0});
  frame.toneBlocks[1].outputLevels[4] += 20;
  // Quarter steps reach 12 levels at most, so a shift of 40 is reported in whole ones.
  EXPECT_EQ(slidersOfFrame(frame, 2), (CastSliders{{40, 0, -8}, 0}));
  applyCastSliders(frame, {{50, 0, 0}, 0});
  // 252 - 40 + 50 stops at 255. The reset must still find 192 + 20 = 212, so the move really made
  // is what counts.
  EXPECT_EQ(frame.toneBlocks[1].outputLevels[4], 255);
  EXPECT_TRUE(hasGlobalCorrection(frame));
  resetGlobalCorrection(frame);
  EXPECT_THAT(frame.toneBlocks[1].outputLevels, ElementsAre(0, 32, 64, 128, 212, 224, 255));
  EXPECT_FALSE(hasGlobalCorrection(frame));
}

TEST(GlobalCorrection, LeavesPointsThatWereDraggedAgainstTheSliders) {
  FrameSettings frame = straightFrame(0);
  frame.toneBlocks[1].brightness = 60;
  frame.toneBlocks[1].outputLevels = {0, -40, -30, 128, 192, 300, 255};
  const FrameSettings before = frame;
  applyCastSliders(frame, {{0, 10, 0}, 0});
  EXPECT_EQ(frame.toneBlocks[1], before.toneBlocks[1]);
  applyCastSliders(frame, {{8, 0, 0}, 0});
  // 300 is already beyond the top and isn't pushed further, while -40 and -30 may move back
  // towards the range.
  EXPECT_THAT(frame.toneBlocks[1].outputLevels, ElementsAre(0, -36, -22, 136, 200, 300, 255));
  resetGlobalCorrection(frame);
  EXPECT_EQ(frame.toneBlocks, before.toneBlocks);
}

TEST(GlobalCorrection, TheCircleStandsForTheSliders) {
  EXPECT_THAT(positionsOfCast(0, 1.3), ElementsAre(50, -50, -50));
  EXPECT_THAT(positionsOfCast(0.7, 0), ElementsAre(0, 0, 0));
  EXPECT_NEAR(castOfPositions({-10, 10, 10}).hue, 0.5, 1e-9);
  EXPECT_THAT(stepTowardsHue({50, 0, 0}, 0.8), ElementsAre(50, -1, 1));
  // Beyond 11/12 the nearest colour is red again, across the end of the circle.
  EXPECT_THAT(stepTowardsHue({}, 0.95), ElementsAre(1, -1, -1));
}

}  // namespace
