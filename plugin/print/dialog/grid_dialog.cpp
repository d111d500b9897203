#include "print/dialog/grid_dialog.h"

#include "print/dialog/layout_editor.h"
#include "print/dialog/units.h"
#include "print/ui/place_over_panel.h"
#include "widgets/controls/color_swatch.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

namespace {

class CblGridSettingsDialog : public CblDialog {
 public:
  CblGridSettingsDialog(QWidget* owner, LayoutEditor& editor)
      : CblDialog(owner, stringText(Text::gridTitle)),
        edit_(
            [&editor]() -> auto& { return editor.layout().grid; },
            [&editor](const GridSettings& grid) {
              editor.changeRun([grid](Layout& layout) { layout.grid = grid; });
            }) {
    using enum EblMeasureUnit;
    const PageColor dots = edit_->color;
    setContent(
        column({check(isShown, stringText(Text::gridIsShown)).bound(edit_, &GridSettings::isShown),
                row({radio(distance, stringText(Text::gridDistance))
                         .chooses(edit_, &GridSettings::mode, GridSettings::Mode::distance),
                     radio(perUnit, stringText(Text::gridLinesPerUnit))
                         .chooses(edit_, &GridSettings::mode, GridSettings::Mode::linesPerUnit)}),
                row({label(stringText(Text::gridUnit)),
                     combo(unit, {unitName(millimeter), unitName(centimeter), unitName(inch)})
                         .chooses(edit_, &GridSettings::unit, {millimeter, centimeter, inch})}),
                valueRow(Text::gridHorizontal, horizontal, horizontalUnit, &GridSettings::horizontal),
                valueRow(Text::gridVertical, vertical, verticalUnit, &GridSettings::vertical),
                row({label(stringText(Text::gridColor)),
                     control<CblColorSwatch>(color, RgbColor{dots.red, dots.green, dots.blue}), space()}),
                row({space(), button(cancelCommand, stringText(Text::gridCancel)),
                     defaultButton(okCommand, stringText(Text::gridOk))})}));
    registerDialogToolTips(*this, tips);
    placeDialogAtSavedPosition(*this, positionSlot, placeOverPanel(*this));
  }

 private:
  static constexpr int tips = 1618, positionSlot = 48;
  enum Item {
    isShown = 1482,
    distance = 1483,
    perUnit = 1484,
    unit = 1489,
    horizontal = 1490,
    vertical = 1491,
    color = 1492,
    horizontalUnit = 1493,
    verticalUnit = 1494
  };

  Node valueRow(Text name, Item field, Item unitText, double GridSettings::*value) {
    const auto textOfUnit = [](const GridSettings& grid) {
      const bool isDistance = grid.mode == GridSettings::Mode::distance;
      return isDistance ? unitName(grid.unit) : fillText(Text::gridLinesPer, {unitName(grid.unit)});
    };
    return row({label(stringText(name)),
                number(field, GridSettings::smallestValue, GridSettings::largestValue, 1).bound(edit_, value),
                label(unitText).showing(edit_, textOfUnit).atLeast(110), space()});
  }

  void onCommand(int id) override {
    if (id == color) {
      const RgbColor chosen = item<CblColorSwatch>(*this, color)->color();
      edit_.change([&](GridSettings& grid) { grid.color = {chosen.red, chosen.green, chosen.blue}; });
    }
    CblDialog::onCommand(id);
  }

  Edit<GridSettings> edit_;
};

}  // namespace

void runGridSettingsDialog(QWidget* owner, LayoutEditor& editor) {
  editor.beginRun();
  if (CblGridSettingsDialog(owner, editor).runModal() != okCommand) editor.cancelRun();
  editor.endRun();
}
