/*
 * Drives the dialog as a user would, with typed numbers, drags, keys and button commands, and
 * checks the tone blocks of the test frame or the texts shown. Expected values follow from the
 * distances between the three colour channels and a least distance of 20 between shadow and
 * highlight.
 */
#include "tonal/ui/histogram/histogram_dialog.h"

#include "tonal/ui/test_tones.h"
#include "widgets/controls/marker_strip.h"

namespace {

using Levels = ToneDialogTest;

TEST_F(Levels, TypingPassesLimitsWithoutLosingTheChannelsDistances) {
  block(1).highlight = 210, block(2).highlight = 220, block(3).highlight = 230;
  HistogramDialog dialog(tools);
  dialog.show();
  // The three highlights stand around 220, so 240 moves each by 20: 210 becomes 230 and 230
  // becomes 250.
  typeText(dialog, HistogramDialog::rightLevel, "240");
  EXPECT_EQ(block(1).highlight, 230);
  EXPECT_EQ(block(3).highlight, 250);

  // The common highlight is now 240, which holds the shadow at 220. Channel 1 has its highlight at
  // 230 and so stops at 210. The field keeps the typed text although its value is lower.
  typeText(dialog, HistogramDialog::leftLevel, "250");
  EXPECT_EQ(getDlgItemText(dialog, HistogramDialog::leftLevel), "250") << "stays to be read";
  EXPECT_EQ(getDlgItemInt(dialog, HistogramDialog::leftLevel), 220);
  EXPECT_EQ(block(1).shadow, 210);

  typeText(dialog, HistogramDialog::rightCompression, "200");
  EXPECT_EQ(block(2).outputMax, 200);
}

TEST_F(Levels, TabLeadsFromNumberToNumber) {
  HistogramDialog dialog(tools);
  dialog.show();
  // A marker strip lies between these two fields and has to be passed over.
  dialog.findItem(HistogramDialog::leftOutput)->setFocus();
  QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
  EXPECT_EQ(dialog.focusWidget(), dialog.findItem(HistogramDialog::rightOutput));
}

TEST_F(Levels, TheDisplayModeOutlastsTheSession) {
  // The dialog is gone after this statement, and a second ToneTools reads the mode, so neither of
  // them can be what keeps it.
  HistogramDialog(tools).sendCommand(HistogramDialog::displayMode);
  EXPECT_EQ(ToneTools(bench, activePoints).histogramDisplay().mode, HistogramMode::stacked);
}

TEST_F(Levels, MarkersFollowThePointerInBothModels) {
  HistogramDialog dialog(tools);
  dialog.show();
  CblMarkerStrip& strip = *item<CblMarkerStrip>(dialog, HistogramDialog::levelStrip);
  // The place is worked out at each call, so it stays right after the strip is reversed.
  const auto at = [&](int level) { return QPointF(strip.placeOf(level), 12); };
  // Going to 255 and back to 40 in one drag shows that hitting the limit leaves no trace.
  drag(strip, {at(0), at(255), at(40)});
  EXPECT_EQ(block(1).shadow, 40);
  EXPECT_EQ(block(1).midtones, 0);
  // Halfway between 40 and 255 is 147.5, where the neutral mid-tones marker stands.
  drag(strip, {at(148), at(197)});
  EXPECT_EQ(block(1).midtones, 10);
  QTest::keyClick(&strip, Qt::Key_Left);
  EXPECT_EQ(getDlgItemInt(dialog, HistogramDialog::midtonesNumber), 9);

  click(dialog, ToneDialog::colorModel);
  EXPECT_LT(at(255).x(), at(0).x());
  // The highlight is now on the left. Level 230 is 25 below white, and 25 / 255 makes 10 percent.
  drag(strip, {at(255), at(230)});
  EXPECT_EQ(block(3).highlight, 230);
  EXPECT_EQ(getDlgItemInt(dialog, HistogramDialog::leftLevel), 10);
  EXPECT_EQ(getDlgItemText(dialog, HistogramDialog::leftName), "Lichter");

  click(dialog, resetCommand);
  EXPECT_EQ(bench.frame().toneBlocks, castRemoved.toneBlocks);
}

TEST_F(Levels, ALaneMovesOnlyItsChannel) {
  HistogramDialog dialog(tools);
  dialog.show();
  HistogramView& view = *item<HistogramView>(dialog, HistogramDialog::histogram);
  EXPECT_GT(view.counts().red[100], 0u);
  EXPECT_FALSE(view.markerPlace(2, HistogramView::shadowMarker));
  click(dialog, HistogramDialog::displayMode);
  const QPointF shadow = view.markerPlace(2, HistogramView::shadowMarker).value();
  // Two widths to the right is far beyond 255, yet the shadow stops at 235, 20 below the
  // highlight. The common field then shows the mean of 235, 0 and 0, which is 78.
  drag(view, {shadow, shadow + QPointF(2 * view.width(), 0)});
  EXPECT_EQ(block(2).shadow, 235);
  EXPECT_EQ(block(1).shadow, 0);
  EXPECT_EQ(getDlgItemInt(dialog, HistogramDialog::leftLevel), 78);
  dialog.sendCommand(undoCommand);
  EXPECT_EQ(block(2).shadow, 0);
}

TEST_F(Levels, TheCastDegreeIsShownWhileItExplainsThePoints) {
  // These points have to be set before the dialog is made, because its constructor asks for them.
  castRemoved.toneBlocks[1].shadow = 10, castRemoved.toneBlocks[2].shadow = 30,
  castRemoved.toneBlocks[3].shadow = 10;
  const FrameSettings before = bench.frame();
  HistogramDialog dialog(tools);
  dialog.show();
  EXPECT_EQ(getDlgItemText(dialog, HistogramDialog::castNumber), "------");
  QTest::keyClick(dialog.findItem(HistogramDialog::castSlider), Qt::Key_Home);
  EXPECT_EQ(block(2).shadow, 10);
  EXPECT_EQ(getDlgItemText(dialog, HistogramDialog::castNumber), "0");
  // Degree 0 puts the channel at 10 and full removal at 30, so 50 lands halfway, at 20.
  typeText(dialog, HistogramDialog::castNumber, "50");
  EXPECT_EQ(block(2).shadow, 20);
  typeText(dialog, HistogramDialog::leftLevel, "3");
  EXPECT_FALSE(dialog.findItem(HistogramDialog::castNumber)->isEnabled());
  click(dialog, cancelCommand);
  EXPECT_EQ(bench.frame(), before);

  bench.editFrame([](FrameSettings& frame) { frame.colorMode = FrameColorMode::oneChannel; });
  EXPECT_FALSE(HistogramDialog(tools).findItem(HistogramDialog::castSlider));
}

}  // namespace
