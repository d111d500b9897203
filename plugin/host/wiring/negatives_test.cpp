#include "host/wiring/negatives.h"

#include <QDockWidget>

#include "film/film_catalogue.h"
#include "film/negative_conversion.h"
#include "mainwindow/palette/palette_links.h"
#include "mainwindow/preview/preview_zoom.h"
#include "mainwindow/test_window.h"

namespace {

using WiredNegatives = MainWindowTest;

TEST_F(WiredNegatives, TheChoiceMeasuresTheFilmAndOpensTheDialogAndClosingThatEndsIt) {
  PaletteLinks palette;
  wireNegatives(workbench, palette);
  EXPECT_TRUE(session.orderFor(workbench.frame()).records.films.empty());

  palette.negatives.choose(true);
  EXPECT_TRUE(isFilmMeasured(workbench.frame()));
  EXPECT_TRUE(session.orderFor(workbench.frame()).records.films.contains(filmChoiceOf(workbench.frame())));
  auto* dialog = window.findChild<QDockWidget*>("negative");
  ASSERT_TRUE(dialog && dialog->isVisible());

  dialog->close();
  EXPECT_FALSE(palette.negatives.isNegative());
  EXPECT_FALSE(dialog->isVisible());
}

TEST_F(WiredNegatives, UnderAZoomThePreviewShowsATrimmedFrameAsTheFileWillHaveIt) {
  PaletteLinks palette;
  wireNegatives(workbench, palette);
  palette.negatives.choose(true);
  workbench.zoom().zoomToImageRect({0.3, 0.2, 0.4, 0.3});
  waitForPreview();
  const FrameSettings whole = workbench.frame();
  workbench.editFrame([](FrameSettings& frame) { frame.setUprightRect({0, 0, 0.5, 0.8}); });
  emit workbench.frameGestureEnded();
  EXPECT_TRUE(isFilmMeasured(workbench.frame()));
  EXPECT_NE(workbench.frame().filmParameters, whole.filmParameters);
}

TEST_F(WiredNegatives, UnderAZoomTheWholeFrameIsMeasuredWhenItBecomesANegativeOrGetsASet) {
  PaletteLinks palette;
  wireNegatives(workbench, palette);
  workbench.zoom().zoomToImageRect({0.3, 0.2, 0.4, 0.3});
  waitForPreview();
  palette.negatives.choose(true);
  EXPECT_TRUE(isFilmMeasured(workbench.frame()));
  const auto measured = workbench.frame().filmParameters;

  PictureWork work = session.document().work();
  work.frames.front().filmParameters.fill({0.4F, 0.5F});
  workbench.takeWork(work);
  EXPECT_EQ(workbench.frame().filmParameters, measured);
}

TEST_F(WiredNegatives, UnderAZoomAFrameThatGetsTheSettingsOfAnotherKeepsItsOwnFilmRange) {
  PaletteLinks palette;
  wireNegatives(workbench, palette);
  FrameSettings first = workbench.frame(), second = workbench.furtherFrame();
  first.setUprightRect({0, 0, 0.5, 0.8});
  second.setUprightRect({0.6, 0, 0.6, 0.8});
  workbench.replaceFrames({first, second});
  palette.negatives.choose(true);
  const auto measured = workbench.frames().back().filmParameters;
  workbench.zoom().zoomToImageRect({0.3, 0.2, 0.6, 0.4});
  waitForPreview();
  clickOnPreview({0.8, 0.4}, Qt::AltModifier);
  EXPECT_EQ(workbench.frame().frameRect, second.frameRect);
  EXPECT_TRUE(isFilmMeasured(workbench.frame()));
  EXPECT_NEAR(workbench.frame().filmParameters[0].low, measured[0].low, 0.01);
}

TEST_F(WiredNegatives, AToleranceChangesTheCurrentFrameAloneAndUndoTakesItBack) {
  PaletteLinks palette;
  wireNegatives(workbench, palette);
  FrameSettings second = workbench.furtherFrame();
  second.setUprightRect({0.2, 0.2, 0.5, 0.5});
  workbench.replaceFrames({workbench.frame(), second});
  palette.negatives.choose(true);
  waitForPreview();
  session.document().beginStep();
  const FrameSettings before = workbench.frame(), other = workbench.frames().back();
  const float tolerance = workbench.preferences().Special_NegAuto_Highlight;

  workbench.editPreferences([](PreferencesRecord& changed) { changed.Special_NegAuto_Highlight = 0.001f; });
  ASSERT_TRUE(QTest::qWaitFor([&] { return workbench.frame().filmParameters != before.filmParameters; }));
  EXPECT_EQ(workbench.frames().back(), other);
  EXPECT_NE(session.orderFor(before).settings.picture.filmTolerance, tolerance);
  workbench.undo();
  EXPECT_EQ(session.orderFor(before).settings.picture.filmTolerance, tolerance);
  waitForPreview();
  EXPECT_EQ(workbench.frame(), before);
}

}  // namespace
