/*
 * Checks that edits of the tone settings end in the expected numbers. Typically a case starts from
 * default settings, changes a few fields, makes the edit and compares what it left in the block or
 * frame. Curve handles are read through `adjustedCurvePoint`, which includes the adjustments,
 * while other checks look at the stored levels. The last case follows a fixpoint as far as the
 * finished gradation table.
 */
#include <gmock/gmock.h>

#include <random>

#include "settings/frames/frame_defaults.h"
#include "settings/stores/presets.h"
#include "tonal/cast_removal.h"
#include "tonal/curve_presets.h"
#include "tonal/expert_rows.h"
#include "tonal/histogram_bars.h"
#include "tonal/level_markers.h"
#include "tonal/level_numbers.h"

using testing::ElementsAre;

namespace {

FrameSettings plainFrame() {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {.imageWidth = 4, .imageHeight = 3}, true);
  return frame;
}

ChannelCurveBlock plainBlock() {
  return plainFrame().toneBlocks[0];
}

// Writes each word with its high byte first, as Photoshop curve files store them; 256 becomes the
// bytes 1 and 0.
std::vector<std::byte> acv(const std::vector<int>& words) {
  std::vector<std::byte> bytes;
  for (const int word : words) bytes.insert(bytes.end(), {std::byte(word >> 8), std::byte(word)});
  return bytes;
}

TEST(LevelNumbers, EveryPercentageIsShownAsItWasTyped) {
  for (int percent = 0; percent <= 100; ++percent) {
    EXPECT_EQ(shownLevel(levelOfShown(percent, false), false), percent);
    EXPECT_EQ(shownLevel(limitOfShown(percent, false), false), percent);
  }
  EXPECT_EQ(limitOfShown(0, false), 255);
}

// Point 3 is pulled far to both sides and past the scale: its input stops at 188 and 70, its
// output at 255 and 0. Point 0 keeps input 0 and takes only the new output.
TEST(CurveEditing, ADraggedPointStopsBeforeItsNeighbours) {
  const ChannelCurveBlock block = plainBlock();
  EXPECT_EQ(adjustedCurvePoint(3, dragCurvePoint(block, 3, {250, 300}, allPointsActive)),
            (CurvePoint{188, 255}));
  EXPECT_EQ(adjustedCurvePoint(3, dragCurvePoint(block, 3, {-9, -9}, allPointsActive)), (CurvePoint{70, 0}));
  EXPECT_EQ(adjustedCurvePoint(0, dragCurvePoint(block, 0, {20, 10}, allPointsActive)), (CurvePoint{0, 10}));
}

// With points 0, 3 and 6 on, the others spread over the gaps: 16 and 32 are a quarter and half of
// the way from 0 to 64. The dragged point lies on the diagonal, so the outputs must equal the
// inputs but for rounding.
TEST(CurveEditing, PointsThatAreOffGiveWayAndStayOnTheCurve) {
  const ChannelCurveBlock block = dragCurvePoint(plainBlock(), 3, {64, 64}, {1, 0, 0, 1, 0, 0, 1});
  EXPECT_THAT(block.inputLevels, ElementsAre(0, 16, 32, 64, 160, 208, 255));
  for (int index = 0; index < curvePointCount; ++index)
    EXPECT_NEAR(block.outputLevels[index], block.inputLevels[index], 1);
}

TEST(CurveEditing, AnyDragKeepsThePointsInOrderAndTheHandleUnderThePointer) {
  std::mt19937 random(7);
  const auto between = [&](int low, int high) { return std::uniform_int_distribution(low, high)(random); };
  ChannelCurveBlock block = plainBlock();
  block.midtoneMode = 1, block.midtones = 12, block.contrast = -20;
  for (int drag = 0; drag < 3000; ++drag) {
    ActivePoints active{};
    for (auto& isOn : active) isOn = std::uint8_t(between(0, 1));
    const int index = between(0, 6), output = between(0, 255);
    active[index] = 1;
    // The block is carried over, so each drag starts from what the earlier ones left. Inputs may
    // go beyond the scale, but outputs stay in 0 to 255 because the handle must meet them exactly.
    block = dragCurvePoint(block, index, {between(-40, 300), output}, active);
    ASSERT_EQ(adjustedCurvePoint(index, block).output, output) << drag;
    for (int i = 1; i < curvePointCount; ++i)
      ASSERT_GT(adjustedCurvePoint(i, block).input, adjustedCurvePoint(i - 1, block).input) << drag;
  }
}

TEST(LevelMarkers, KeepTheirDistancesAndTakeTheirPartnersAlong) {
  using enum LevelMarker;
  ChannelCurveBlock start = plainBlock();
  start.outputMin = 30, start.compressionMin = 20, start.outputMax = 230;
  // Moves a copy through several levels as one drag, with `start` as the state before it. `start`
  // is captured by reference, so the changes further down count too.
  const auto afterMoves = [&](LevelMarker marker, std::initializer_list<int> levels) {
    ChannelCurveBlock block = start;
    for (const int level : levels) moveLevelMarker(block, marker, level, start);
    return block;
  };
  // The stops at 235 and 20 leave 20 levels to the ends of the scale; 220 leaves 10 to `outputMax`
  // at 230.
  EXPECT_EQ(afterMoves(shadow, {250}).shadow, 235);
  EXPECT_EQ(afterMoves(highlight, {3}).highlight, 20);
  EXPECT_EQ(afterMoves(outputMin, {255}).outputMin, 220);
  EXPECT_EQ(afterMoves(outputMin, {5}).compressionMin, 5);
  // Going down to 5 takes `compressionMin` along; on the way back to 50 it returns to its starting
  // 20. In the `compressionMax` case below, `outputMax` stays at 200 instead.
  EXPECT_EQ(afterMoves(outputMin, {5, 50}).compressionMin, 20);
  EXPECT_EQ(afterMoves(compressionMin, {60}).outputMin, 60);
  EXPECT_EQ(afterMoves(compressionMax, {200, 255}).outputMax, 200);
  EXPECT_EQ(afterMoves(midtones, {0}).midtones, -20);
  EXPECT_EQ(markerLevel(afterMoves(midtones, {255}), midtones), 245);

  start.shadow = 235, start.midtones = 7;
  EXPECT_EQ(afterMoves(midtones, {0}).midtones, 7) << "has no room";
}

TEST(LevelMarkers, AResetThatJoinsTheCurvesAlsoEndsTheGlobalCorrection) {
  FrameSettings frame;
  frame.toneAdjust[1][3] = 30;
  frame.toneBlocks[1].outputLevels[3] += 30;
  const FrameSettings corrected = frame;
  resetHistogramLevels(frame, CurveEdit::red, frame.toneBlocks[1]);
  EXPECT_EQ(frame.toneAdjust, corrected.toneAdjust);
  resetHistogramLevels(frame, CurveEdit::allColors, frame.toneBlocks[2]);
  EXPECT_EQ(frame.toneAdjust, FrameSettings().toneAdjust);
}

// The own shadows are 11, 22 and 33, the highlights 211, 222 and 233. The common points are the
// lowest shadow, 11, and the highest highlight, 233, so at 50 percent green lies at 16.5 and
// 227.5, stored as 16 and 228.
TEST(CastRemoval, GoesFromTheCommonPointsToEachColoursOwn) {
  FrameSettings own = plainFrame(), frame = own;
  for (int color = 1; color <= 3; ++color)
    own.toneBlocks[color].shadow = std::int16_t(11 * color),
    own.toneBlocks[color].highlight = std::int16_t(200 + 11 * color);
  const CastRemoval removal(own);
  EXPECT_FALSE(removal.explains(frame));
  removal.apply(frame, 50);
  EXPECT_TRUE(removal.explains(frame));
  EXPECT_EQ(frame.toneBlocks[2].shadow, 16);
  EXPECT_EQ(frame.toneBlocks[2].highlight, 228);
  removal.apply(frame, 100);
  EXPECT_EQ(frame.toneBlocks, own.toneBlocks);
}

// The bits of a mask choose channels: 2 is red, 4 is green. Red's 100 gives 0.5, so full height is
// 200 here; both colours average to 70 / 200 = 0.35 and share 40 / 200 = 0.2, while the peak of
// 2100 is cut to 1.
TEST(HistogramBars, APeakIsCutOffAndNothingIsFlat) {
  DibHistograms counts;
  EXPECT_EQ(HistogramBars(counts, 14, {}).average(14)[7], 0);
  counts.red.fill(100);
  counts.green.fill(40);
  counts.red[0] = 2100;
  const HistogramBars bars(counts, 6, {.mode = HistogramMode::overlapping, .zoom = 90});
  EXPECT_EQ(bars.average(2)[0], 1);
  EXPECT_NEAR(bars.average(2)[9], 0.5, 1e-9);
  EXPECT_NEAR(bars.average(6)[9], 0.35, 1e-9);
  EXPECT_NEAR(bars.overlap(6)[9], 0.2, 1e-9);
}

TEST(CurvePresets, BringTheCurveAndLeaveTheLevels) {
  CurvePreset preset = plainFrame().toneBlocks;
  preset[2].outputLevels[3] = 150, preset[2].shadow = 99, preset[2].fixpointLevels[0] = {300, 90};
  preset[3].contrast = 999;
  FrameSettings frame = plainFrame();
  frame.toneBlocks[2].shadow = 12;
  EXPECT_TRUE(curvePresetMatches(preset, frame, CurveEdit::red));
  EXPECT_FALSE(curvePresetMatches(preset, frame, CurveEdit::green));
  loadCurvePreset(frame, preset);
  EXPECT_EQ(frame.toneBlocks[2].outputLevels[3], 150);
  EXPECT_EQ(frame.toneBlocks[2].shadow, 12);
  EXPECT_EQ(frame.toneBlocks[2].fixpointLevels[0], (CurveFixpoint{255, 90}));
  EXPECT_EQ(frame.toneBlocks[3].contrast, 50);

  RecordBytes record = bytesOfRecord(preset);
  // The 300 and 999 survive reading unchanged; they are limited when the preset is loaded into a
  // frame, as above.
  EXPECT_EQ(readCurvePreset(record), preset);
  EXPECT_FALSE(readCurvePreset(std::span(record).first(479)));
  record[0] = std::byte(2);
  EXPECT_FALSE(readCurvePreset(record));
}

TEST(CurveFiles, MoveThePointsOntoTheirCurves) {
  FrameSettings frame = plainFrame();
  frame.toneBlocks[1].contrast = 9;
  // A point is stored as output, then input, so 160, 128 raises the middle to 160. Importing also
  // clears the contrast.
  ASSERT_TRUE(
      importPhotoshopCurves(frame, acv({1, 5, 2, 0,   0,   255, 255, 3, 0,   0,  160, 128, 255, 255,  //
                                        2, 0, 0, 255, 255, 2,   0,   0, 255, 255})));
  EXPECT_EQ(frame.toneBlocks[1].outputLevels[3], 160);
  EXPECT_EQ(frame.toneBlocks[1].contrast, 0);
  EXPECT_EQ(frame.toneBlocks[2].outputLevels, frame.toneBlocks[2].inputLevels);

  // A single curve reaches the third colour too. Its points come in falling order, and beyond
  // inputs 40 and 200 the outputs stay at 64 and 192.
  ASSERT_TRUE(importPhotoshopCurves(frame, acv({4, 1, 2, 192, 200, 64, 40})));
  EXPECT_THAT(frame.toneBlocks[3].outputLevels,
              ElementsAre(64, 64, testing::_, testing::_, testing::_, 192, 192));
}

TEST(CurveFiles, DamagedOnesChangeNothing) {
  std::vector<int> tooMany{4, 1, 97};
  for (int level = 0; level < 97; ++level) tooMany.insert(tooMany.end(), {level, level});
  // In order: empty, no curves, no points, a missing second point, input and then output above
  // 255, two points at input 9, too few curves, too many points.
  const std::vector<int> files[] = {{},
                                    {4, 0},
                                    {4, 1, 0},
                                    {4, 1, 2, 0, 0},
                                    {4, 1, 1, 0, 256},
                                    {4, 1, 1, 256, 0},
                                    {4, 1, 2, 0, 9, 50, 9},
                                    {1, 5, 1, 9, 9},
                                    tooMany};
  FrameSettings before = plainFrame();
  // A good import sets the contrast to 0, so a 9 that is still there shows that nothing was
  // touched before the file was refused.
  before.toneBlocks[1].contrast = 9;
  for (const std::vector<int>& words : files) {
    FrameSettings frame = before;
    EXPECT_FALSE(importPhotoshopCurves(frame, acv(words))) << testing::PrintToString(words);
    EXPECT_EQ(frame, before);
  }
}

TEST(ExpertRows, AFixpointsTargetIsWhatTheCurveGivesThere) {
  const ExpertRows rows{ToneConditions()};
  FrameSettings frame = plainFrame();
  frame.toneBlocks[1].brightness = 20;
  // The level is written before its target. The stored output is about 120, since the brightness
  // of 20 comes on top to reach 140.
  rows.write(frame, 1, ExpertRows::firstFixpoint, true, 90);
  rows.write(frame, 1, ExpertRows::firstFixpoint + 1, true, 140);
  EXPECT_NEAR(frame.toneBlocks[1].fixpointLevels[0].output, 120, 1);
  EXPECT_EQ(rows.read(frame, 1, ExpertRows::firstFixpoint + 1, true), 140);
  EXPECT_NEAR(buildGradationTable(1, frame, ToneConditions())[90], 140, 1);
  EXPECT_NE(frame.fixpointPositions[0], DoublePoint()) << "would be forgotten";

  frame.toneBlocks[1].contrast = frame.toneBlocks[1].shadows = frame.toneBlocks[1].highlights = -50;
  for (int level = 0; level <= 255; level += 5) {
    rows.write(frame, 1, ExpertRows::firstFixpoint + 1, true, level);
    EXPECT_THAT(frame.toneBlocks[1].fixpointLevels[0].output,
                testing::AllOf(testing::Ge(0), testing::Le(255)));
  }
}

}  // namespace
