#include "host/wiring/negatives.h"

#include <QDockWidget>

#include "film/film_catalogue.h"
#include "film/negative_conversion.h"
#include "mainwindow/palette/palette_links.h"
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

}  // namespace
