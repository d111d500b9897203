#pragma once

#include "film/ui/film_lists.h"
#include "film/ui/film_panel.h"

/// Film, exposure, levels and curves of the current frame. It stands beside the picture while that is a
/// negative.
class NegativeDialog : public FilmPanel {
 public:
  enum Item {
    exposure = 1267,
    exposureNumber = 1268,
    details = 1270,
    pages = 1315,
    manualNote = 1331,
    tolerance = 1395,
    expansionPage = 1569,
    curvesPage = 1570,
    castRemoval = 1585
  };
  explicit NegativeDialog(FilmBench& bench);

 private:
  Node filmGroup();
  void onCommand(int id) override;
  void onChangeSettled(int id) override;
  void showEditing();

  FilmLists lists_;
};
