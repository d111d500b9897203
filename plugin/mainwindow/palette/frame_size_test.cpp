#include "mainwindow/palette/frame_size.h"

#include <gtest/gtest.h>

#include "mainwindow/frames/frame_edits.h"
#include "mainwindow/palette/frame_mode.h"
#include "settings/frames/frame_check.h"

using enum SizeField;

namespace {

/// A picture of 10 by 8 inches at 600 per inch, whose source reaches 4800; a frame of 4 by 2 in it.
class FrameSizeTest : public testing::Test {
 protected:
  FrameSizeTest() {
    device.width = 10, device.height = 8;
    device.pictureResolution = 600;
    device.resolutions = {50, 300, 600, 2400};
    setDefaultFrameSettings(frame, frameSurroundingsOf(device), false);
    frame.setUprightRect({1, 1, 4, 2});
    repairFrame(frame);
  }

  FrameSize entered(SizeField field, double typed, SizeLocks locks = {}, SizeUnits units = {}) const {
    FrameSize size(frame, device, units, locks);
    size.enter(field, typed);
    return size;
  }

  DeviceDescription device;
  FrameSettings frame;
};

TEST_F(FrameSizeTest, TypedNumbersAreLimitedAndTheOthersFollow) {
  const SizeLocks equal{.equalScales = true}, width{.width = true}, both{.width = true, .height = true};
  const struct {
    SizeField field;
    double typed;
    SizeLocks locks;
    std::vector<std::pair<SizeField, double>> shown;
  } cases[] = {
      {widthScale, 1000, {}, {{widthScale, 800}, {heightScale, 100}, {outputWidth, 32}}},
      {outputHeight, 1, equal, {{widthScale, 50}, {heightScale, 50}, {outputWidth, 2}}},
      {originalWidth, 20, {}, {{originalWidth, 9}, {outputWidth, 9}}},
      {originalHeight, 0, {}, {{originalHeight, 0.1}}},
      {originalWidth,
       8,
       width,
       {{widthScale, 50}, {outputWidth, 4}, {originalHeight, 2}, {heightScale, 100}}},
      {originalWidth, 8, both, {{originalHeight, 4}, {outputWidth, 4}, {outputHeight, 2}}},
      {qualityFactor, 3, {}, {{qualityFactor, 2.5}, {resolution, 1500}, {screenRuling, 600}}},
      {qualityFactor, 0, {}, {{qualityFactor, 1}}},
      {resolution, 99999, {}, {{resolution, 4800}, {screenRuling, 4800}}},
      {resolution, 0, {}, {{resolution, 1}}},
      {screenRuling, 150, {}, {{resolution, 150}}},
  };
  for (const auto& [field, typed, locks, shown] : cases) {
    const FrameSize size = entered(field, typed, locks);
    for (const auto& [other, value] : shown) {
      EXPECT_DOUBLE_EQ(size.shown(other), value) << int(field) << " = " << typed << ", field " << int(other);
    }
  }
}

TEST_F(FrameSizeTest, NoEntryLeavesAFrameThatNeedsRepair) {
  for (const bool keepsPixels : {false, true}) {
    frame.keepPixelCount = keepsPixels;
    for (int field = 0; field <= int(resolution); ++field) {
      for (const double typed : {0.0, 0.1, 999999.0}) {
        const FrameSettings changed = entered(SizeField(field), typed, {true, false, true}).frame();
        FrameSettings repaired = changed;
        repairFrame(repaired);
        EXPECT_TRUE(repaired == changed) << field << " = " << typed << ", same pixels " << keepsPixels;
      }
    }
  }
}

TEST_F(FrameSizeTest, UnitsAndTurnsChangeWhatAFieldMeans) {
  const SizeUnits pixels{.size = MeasureUnit::pixel}, metric{MeasureUnit::centimeter, true, true};
  EXPECT_EQ(entered(outputWidth, 1234, {}, pixels).frame().pixelWidth, 1234);
  EXPECT_EQ(entered(resolution, 300, {}, pixels).shown(widthScale), 50);
  EXPECT_EQ(entered(resolution, 300, {}, pixels).shown(originalWidth), 2400);
  EXPECT_EQ(entered(resolution, 100, {}, metric).frame().resolution, 254);
  EXPECT_NEAR(entered(originalWidth, 5.08, {}, metric).frame().scanWidth, 2, 1e-9);

  frame.quarterTurns = 1;
  EXPECT_EQ(entered(originalWidth, 3).frame().frameRect, (DoubleRect{1, 1, 4, 3}));
  EXPECT_FALSE(FrameSize(frame, device, {}, {.width = true}).isEditable(heightScale));
}

TEST_F(FrameSizeTest, ATiltedFrameGrowsFromItsCornerUntilItTouchesTheEdge) {
  frame = withShape(frame, {{2, 4, 4, 2}, 0.3});
  const FrameShape grown = shapeOf(entered(originalWidth, 50).frame());
  EXPECT_NEAR(grown.corners()[0].x, shapeOf(frame).corners()[0].x, 1e-6);
  EXPECT_NEAR(grown.corners()[0].y, shapeOf(frame).corners()[0].y, 1e-6);
  const DoubleRect box = rotatedBoundingBox(grown);
  EXPECT_NEAR(box.x + box.width, 10, 1e-3);
}

TEST_F(FrameSizeTest, KeptPixelsTradeScaleForResolution) {
  frame.keepPixelCount = true;
  const FrameSize size = entered(outputWidth, 8);
  EXPECT_EQ(size.shown(resolution), 300);
  EXPECT_EQ(size.frame().pixelWidth, 2400);
  EXPECT_EQ(entered(resolution, 150).shown(heightScale), 400);
  EXPECT_FALSE(FrameSize(frame, device, {MeasureUnit::pixel}).isEditable(outputHeight));
}

TEST_F(FrameSizeTest, ModesSetDepthAndDropWhatTheyCannotHave) {
  constexpr double pixels = 2400 * 1200 / 1048576.0;
  const double bytes[] = {4, 1, 0.125, 8, 2, 6, 2};
  for (int mode = 0; mode < frameModeCount; ++mode) {
    FrameSettings changed = frame;
    applyScanMode(changed, FrameMode(mode), device, 1);
    EXPECT_EQ(frameModeOf(changed), FrameMode(mode));
    EXPECT_DOUBLE_EQ(frameMegabytes(changed, device, true), pixels * bytes[mode]) << mode;
  }

  frame = withShape(frame, {{2, 4, 4, 2}, 0.3});
  applyScanMode(frame, FrameMode::lineArt, device, 1.5);
  EXPECT_EQ(frame.rotationAngle, 0);
  EXPECT_EQ(frame.filterMode, EblFilterMode::none);
  frame.scaleX = 800;
  applyScanMode(frame, FrameMode::grey, device, 1.5);
  EXPECT_EQ(frame.qualityFactor, 1.5);
  EXPECT_EQ(frame.resolution, 600) << "900 at this scale is more than the source has";
  EXPECT_EQ(frame.screenRuling, 400);
}

}  // namespace
