#include "autodetect/ui/motif_dialog.h"

#include "settings/stores/presets.h"
#include "widgets/dialog_driver.h"
#include "workbench/correction_dialog.h"
#include "workbench/test_workbench.h"

namespace {

enum Item { brightnessUsed = 21, contrastNumber = 40, brightnessNumber = 41, keepCast = 50 };

class MotifDialogTest : public testing::Test {
 protected:
  void choose(int type, const std::function<void(CblDialog&)>& act = {}) {
    if (act) whenDialogOpens(act);
    chooseImageType(bench, type, [this](FrameSettings frame, const AutomaticCall& call) {
      runImageAutomatic(frame, bench.preview(),
                        {{}, bench.facts, loadUserMotifs(bench.appStore()), {}, call});
      return frame;
    });
  }
  const ChannelCurveBlock& green() const { return bench.frame().toneBlocks[2]; }

  TestWorkbench bench;
};

TEST_F(MotifDialogTest, ThePreviewFollowsAndCancelBringsTheFrameBack) {
  const FrameSettings before = bench.frame();
  choose(motif::custom, [&](CblDialog& dialog) {
    typeText(dialog, brightnessNumber, "25");
    EXPECT_EQ(green().brightness, 25);
    EXPECT_GT(green().shadow, 30);
    click(dialog, brightnessUsed);
    EXPECT_EQ(green().brightness, 0);
    dialog.sendCommand(undoCommand);
    EXPECT_EQ(green().brightness, 25);
    click(dialog, cancelCommand);
  });
  EXPECT_EQ(bench.frame(), before);
}

TEST_F(MotifDialogTest, OkChoosesTheSavedTypeWithTheseValuesAndKeepsOthersWithoutAType) {
  const MotifPreset hard{.values = {30, 0, 0, 0}, .isUsed = {1, 1, 1, 1}};
  ASSERT_TRUE(savePreset(bench.appStore(), motifPresetType, "Anders", bytesOfRecord(MotifPreset{})));
  ASSERT_TRUE(savePreset(bench.appStore(), motifPresetType, "Hart", bytesOfRecord(hard)));
  choose(motif::custom, [&](CblDialog& dialog) {
    typeText(dialog, contrastNumber, "30");
    click(dialog, okCommand);
  });
  EXPECT_EQ(bench.frame().originalType, motif::standard);
  EXPECT_EQ(green().contrast, 30);

  choose(motif::custom, [&](CblDialog& dialog) {
    click(dialog, keepCast);
    click(dialog, okCommand);
  });
  EXPECT_EQ(bench.frame().originalType, motif::firstOfUser + 1);
  EXPECT_NE(green().highlight, bench.frame().toneBlocks[1].highlight);

  choose(motif::technical);
  EXPECT_EQ(green().shadows, 20);
  EXPECT_LE(green().contrast, 15);
}

TEST_F(MotifDialogTest, OkWithoutAChangeKeepsWhatWasCorrectedByHand) {
  ASSERT_TRUE(savePreset(bench.appStore(), motifPresetType, "Hart",
                         bytesOfRecord(MotifPreset{.values = {30, 0, 0, 0}, .isUsed = {1, 1, 1, 1}})));
  choose(motif::firstOfUser);
  bench.editFrame([](FrameSettings& frame) { frame.toneBlocks[2].midtones = 7; });
  const FrameSettings corrected = bench.frame();
  choose(motif::custom, [](CblDialog& dialog) { click(dialog, okCommand); });
  EXPECT_EQ(bench.frame(), corrected);
}

TEST_F(MotifDialogTest, AFrameKeepsItsTypeWhenThatIsReplacedAndAnotherIsDeleted) {
  const MotifPreset soft{.values = {-30, 0, 0, 0}}, hard{.values = {30, 0, 0, 0}};
  TaggedRecordFile& store = bench.appStore();
  const auto save = [&](const char* name, const MotifPreset& preset) {
    ASSERT_TRUE(savePreset(store, motifPresetType, name, bytesOfRecord(preset), formerMotifType));
  };
  save("Weich", soft);
  save("Hart", hard);
  save("Hart", soft);
  ASSERT_TRUE(retireRecord(store, motifPresetType, formerMotifType, firstUserRecordId));
  const UserMotifs motifs = loadUserMotifs(store);
  EXPECT_EQ(getMotifPreset(motif::firstOfUser, motifs), soft);
  EXPECT_EQ(getMotifPreset(motif::firstOfUser + 1, motifs), hard);
  EXPECT_EQ(motifNames(motifs).back(), std::pair(motif::firstOfUser + 2, std::string("Hart")));
  EXPECT_EQ(motifNames(motifs).size(), std::size_t(motif::firstOfUser + 1));
}

}  // namespace
