#pragma once

#include "print/dialog/panel/panel_part.h"

/// The tab that offers, makes and adapts templates.
class TemplatesPage : public PanelPart {
 public:
  explicit TemplatesPage(PrintDesk* desk);

 protected:
  void onCommand(int id) override;
  void onChangeSettled(int id) override;
  void showEvent(QShowEvent* event) override;

 private:
  enum Item {
    generator = 1410,
    columns = 1411,
    rows = 1412,
    generate = 1413,
    adapting = 1414,
    margin = 1415,
    marginUnit = 1416,
    fromPage = 1457,
    remove = 1458,
    toAllPages = 1459,
    undo = 1460,
    toNewPages = 1468,
    templates = 1469,
    crop = 1471,
    rotate = 1472,
    fitToPaper = 1473
  };

  Node marginField();
  void enableButtons();

  /// The generator's numbers stay from one opening to the next.
  static inline Point counts_{2, 2};
  Edit<Point> countsEdit_{counts_};
};
