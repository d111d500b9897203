#pragma once

#include <QObject>
#include <optional>

#include "colorcorrection/sector_grid.h"
#include "colorcorrection/ui/selective/sector_choice.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"
#include "widgets/windows/hints.h"
#include "workbench/workbench.h"

/// The part of a dialog that edits a grid of six or twelve sectors: strip, wheel, bars and the table of
/// numbers.
class SectorPage : public QObject {
 public:
  enum Item {
    firstHeader = 1188,
    lightnessBar = 1196,
    saturationBar = 1197,
    hueBar = 1198,
    wheel = 1199,
    linkButton = 1201,
    zoomText = 1202,
    firstChannel = 1217,
    firstField = 1500,  ///< then six for each column
    tableButton = 1338,
    scrollLeft = 1386,
    scrollRight = 1387,
    strip = 1400,
    zoomOut = 1406,
    zoomIn = 1407,
    presetButton = 1408,
  };

  SectorPage(CblDialog& dialog, Workbench& workbench, Edit<SectorGrid>& grid, SelectiveView& view);

  Node content();
  /// When the dialog holds the content.
  void start();

  // The dialog hands on what it is asked.

  void onCommand(int id);
  bool onContextMenu(int id, QPoint place);
  std::optional<Hint> hintOf(int id) const;

  /// Selects the sector of a colour.
  void pick(RgbColor color, bool keepsOthers);
  void resetSelectedSectors();
  void resetZoom();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  SectorChoice& choice() const { return view_.choices[grid_->sectors == 6 ? 0 : 1]; }
  int sectorOfColumn(int column) const { return (choice().firstColumn + column) % grid_->sectors; }
  int sectorOfField(int id) const;
  bool showsTable() const;
  Node numberTable();
  Node field(int column, int channel);
  void showGrid();
  void scrollToCurrent();
  void stepSelectedSectors(int bar, SectorChange change);
  void stepFocusedField(int step);
  void offerPresets(int sector, int button);

  CblDialog& dialog_;
  Workbench& workbench_;
  Edit<SectorGrid>& grid_;
  SelectiveView& view_;
};
