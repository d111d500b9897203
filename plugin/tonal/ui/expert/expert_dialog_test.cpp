#include "tonal/ui/expert/expert_dialog.h"

#include "tonal/ui/test_tones.h"
#include "widgets/windows/hints.h"

namespace {

using Expert = ToneDialogTest;
constexpr auto field = ExpertDialog::expertFieldId;

TEST_F(Expert, AFieldChangesOnlyItsOwnValueAndResetGoesBackToTheOpening) {
  block(2).shadow = 41, block(3).outputLevels[2] = 66;
  const FrameSettings before = bench.frame();
  ExpertDialog dialog(tools, ExpertDialog::Mode::tones);
  dialog.show();
  typeText(dialog, field(ExpertRows::highlight, 2), "51");
  EXPECT_EQ(block(2).highlight, 61);

  click(dialog, ExpertDialog::resetButton);
  click(dialog, ExpertDialog::colorModel);
  EXPECT_EQ(getDlgItemText(dialog, ExpertDialog::firstHeading), "C:");
  EXPECT_EQ(getHintText(dialog, field(ExpertRows::highlights, 3)).text,
            "Reglerstellung der Lichter für Gelb");
  typeText(dialog, field(0, 1), "10");
  FrameSettings expected = before;
  expected.toneBlocks[1].outputLevels[6] = 230;
  EXPECT_EQ(bench.frame(), expected);
}

TEST_F(Expert, AltWithADigitFillsTheRow) {
  ExpertDialog dialog(tools, ExpertDialog::Mode::tones);
  dialog.show();
  const int id = field(ExpertRows::midtones, 1);
  focusAndSelectEditText(dialog, id);
  QTest::keyClick(dialog.findItem(id), Qt::Key_1, Qt::AltModifier);
  QTest::keyClick(dialog.findItem(id), Qt::Key_5, Qt::AltModifier);
  QTest::keyRelease(dialog.findItem(id), Qt::Key_Alt);
  for (int channel = 0; channel < 4; ++channel) EXPECT_EQ(block(channel).midtones, 15);
}

TEST_F(Expert, TheMidtonePipetteShowsTheFirstFixpointAndThoseInUse) {
  bench.frameList.front().fixpointPositions[2] = {0.5, 0.5};
  block(2).fixpointLevels[2] = {90, 100};
  ExpertDialog dialog(tools, ExpertDialog::Mode::fixpoints);
  std::vector<int> rows;
  for (int row = 0; row < ExpertRows::count; ++row) {
    if (dialog.findItem(field(row, 2))) rows.push_back(row);
  }
  EXPECT_EQ(rows, (std::vector{14, 15, 18, 19}));
  EXPECT_EQ(getDlgItemInt(dialog, field(18, 2)), 90);
}

}  // namespace
