/*
 * Checks the curve points under each slider, the way back to stored points, edits shared by
 * several channels and the conversion of old presets. The expected levels are worked out by hand
 * from a neutral block, whose points lie on the straight line, so they also pin down where
 * fractions are cut. The channel tests go through the same order as a dialog: load, copy to the
 * reference, change, apply.
 */
#include "tonal/curve_block.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "settings/frames/frame_defaults.h"

namespace {

using testing::ElementsAre;

ChannelCurveBlock neutralBlock() {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, true);
  return frame.toneBlocks[0];
}

// Reads the points as the sliders leave them, not as they are stored.
std::vector<int> inputs(const ChannelCurveBlock& block) {
  std::vector<int> values;
  for (int i = 0; i < 7; ++i) values.push_back(adjustedCurvePoint(i, block).input);
  return values;
}

std::vector<int> outputs(const ChannelCurveBlock& block) {
  std::vector<int> values;
  for (int i = 0; i < 7; ++i) values.push_back(adjustedCurvePoint(i, block).output);
  return values;
}

TEST(CurvePoints, MoveWithTheSliders) {
  ChannelCurveBlock block = neutralBlock();
  EXPECT_THAT(outputs(block), ElementsAre(0, 32, 64, 128, 192, 224, 255));

  block.brightness = 20;
  EXPECT_THAT(outputs(block), ElementsAre(20, 52, 84, 148, 212, 244, 255));

  block = neutralBlock();
  block.contrast = 20;
  // Highlights act on points 4 and 5 only: at input 192 the contrast is 16 - 8 = 8 percent, so 64
  // above the middle becomes 69 and the output 197.
  block.highlights = -10;
  EXPECT_THAT(outputs(block), ElementsAre(0, 22, 53, 128, 197, 228, 255));

  block = neutralBlock();
  // Half the slider takes half of each table entry, cut to whole levels: 31 * 10 / 20 = 15 brings
  // the middle from 128 to 113.
  block.midtones = 10;
  EXPECT_THAT(inputs(block), ElementsAre(0, 32, 64, 128, 192, 224, 255));
  EXPECT_THAT(outputs(block), ElementsAre(0, 25, 52, 113, 178, 216, 255));

  block.midtoneMode = 1;
  block.midtones = 20;
  EXPECT_THAT(inputs(block), ElementsAre(0, 32, 64, 113, 183, 217, 255));
  // The inputs go left at this end of the slider too, here by 10, 8 and 4, while the outputs rise.
  block.midtones = -20;
  EXPECT_THAT(inputs(block), ElementsAre(0, 22, 56, 124, 192, 224, 255));
  EXPECT_THAT(outputs(block), ElementsAre(0, 61, 111, 169, 217, 238, 255));
}

TEST(CurvePoints, GoBackToWhatIsStored) {
  ChannelCurveBlock block = neutralBlock();
  block.contrast = 30;
  block.shadows = 10;
  block.midtones = -7;
  block.midtoneMode = 1;
  for (int i = 1; i < 6; ++i) {
    const CurvePoint stored = unadjustCurvePoint(i, adjustedCurvePoint(i, block), block);
    EXPECT_EQ(stored.input, block.inputLevels[i]);
    // Both ways cut fractions, hence the tolerance of one level.
    EXPECT_NEAR(stored.output, block.outputLevels[i], 1) << "point " << i;
  }

  block = neutralBlock();
  block.contrast = block.shadows = -50;
  block.inputLevels[2] = 80;  // here both sliders together take the whole contrast away
  // The weight at 80 is 1.5 - 48 / 96 = 1, so -50 and -50 add up to -100. The stored 64 comes back
  // although 200 was asked for.
  EXPECT_EQ(unadjustCurvePoint(2, {80, 200}, block), (CurvePoint{80, 64}));
}

TEST(CurvePoints, KeepTheirDistanceWhenMidtonesMove) {
  ChannelCurveBlock block = neutralBlock();
  // All sliders are at zero, so stored and shown inputs are the same; points already far enough
  // apart must not move.
  block.inputLevels = {0, 2, 4, 130, 140, 250, 255};
  respaceCurvePointInputs(block);
  EXPECT_THAT(block.inputLevels, ElementsAre(0, 6, 12, 130, 140, 250, 255));
}

// A colour frame of four neutral blocks with red and blue selected; green and the master show
// whether an edit reaches too far.
class CurveEditTest : public testing::Test {
 protected:
  CurveEditTest() {
    frame.colorMode = FrameColorMode::color;
    frame.toneBlocks.fill(neutralBlock());
    edit.channelSelectionMask = CurveEdit::red | CurveEdit::blue;
  }

  /// Changes the working block as a dialog does and hands the change on.
  template <class Change>
  void change(const Change& apply) {
    edit.loadWorkingCurveBlock(frame);
    edit.referenceCurveBlock = edit.workingCurveBlock;
    apply(edit.workingCurveBlock);
    edit.applyCurveEditToChannels(frame);
  }

  FrameSettings frame;
  // These refer into `frame`, which therefore has to be declared before them.
  ChannelCurveBlock &red = frame.toneBlocks[1], &green = frame.toneBlocks[2], &blue = frame.toneBlocks[3];
  CurveEdit edit;
};

TEST_F(CurveEditTest, WorksOnTheAverageOfTheSelectedChannels) {
  red.outputLevels[3] = 101;
  blue.outputLevels[3] = 110;
  // Green isn't selected; if it counted, the average would be 70 instead of 211 / 2, cut to 105.
  green.outputLevels[3] = 0;
  red.contrast = -20;
  blue.midtoneMode = 1;
  edit.loadWorkingCurveBlock(frame);
  EXPECT_EQ(edit.workingCurveBlock.outputLevels[3], 105);
  EXPECT_EQ(edit.workingCurveBlock.contrast, -10);
  EXPECT_EQ(edit.workingCurveBlock.midtoneMode, 1);

  frame.colorMode = FrameColorMode::oneChannel;
  edit.loadWorkingCurveBlock(frame);
  EXPECT_EQ(edit.workingCurveBlock, frame.toneBlocks[0]);
}

TEST_F(CurveEditTest, GivesEachSelectedChannelTheSameChange) {
  red.outputLevels[3] = 100;
  red.contrast = 45;
  red.highlight = 50;
  // The working block goes from the average 114 to 119, so red and blue each gain 5 and stay 28
  // apart.
  change([](ChannelCurveBlock& block) {
    block.outputLevels[3] += 5;
    block.contrast += 10;
    block.shadow += 40;
  });
  EXPECT_EQ(red.outputLevels[3], 105);
  EXPECT_EQ(blue.outputLevels[3], 133);
  EXPECT_EQ(red.contrast, 50) << "the end of the slider";
  EXPECT_EQ(red.shadow, 30) << "20 below its highlight";
  EXPECT_EQ(blue.shadow, 40);
  EXPECT_EQ(green, neutralBlock());
  EXPECT_EQ(frame.toneBlocks[0], neutralBlock());

  // The minimum stops 10 below the upper end, 255.
  change([](ChannelCurveBlock& block) { block.outputMin = 250; });
  EXPECT_EQ(blue.outputMin, 245);
}

TEST(OldCurvePresets, BecomePresentOnes) {
  std::string folder = (std::filesystem::temp_directory_path() / "curve-presets-XXXXXX").string();
  // The call replaces the X's in place, so the string then holds the real folder name.
  ASSERT_TRUE(mkdtemp(folder.data()));
  {
    std::vector<std::byte> old(4 * 864, std::byte(7));  // all levels 0x0707
    TaggedRecordFile store;
    ASSERT_EQ(store.open(folder + "/presets"), StoreStatus::open);
    store.writeRecord("GRAD", 128, old, "Portrait");
    store.writeRecord("GRAD", 129, std::span(old).first(100), "cut off");
    EXPECT_TRUE(convertOldCurvePresets(store));

    std::array<ChannelCurveBlock, 4> blocks;
    ASSERT_TRUE(store.readRecord("Grad", 128, blocks));
    // 128 is the first free number of the new type, not the old number carried over.
    EXPECT_EQ(store.getRecordName("Grad", 128), "Portrait");
    EXPECT_EQ(blocks[3].version, 1);
    EXPECT_EQ(blocks[3].compressionMax, 0x0707);
    EXPECT_EQ(blocks[3].fixpointLevels, neutralBlock().fixpointLevels);
    EXPECT_THAT(store.recordIds("GRAD"), ElementsAre(129)) << "what can't be read stays";
  }
  // The store's scope has ended by now, so it no longer uses the folder.
  std::filesystem::remove_all(folder);
}

}  // namespace
