#pragma once

#include <array>
#include <optional>

#include "mainwindow/palette/densitometer/close_ups.h"
#include "mainwindow/palette/densitometer/color_readout.h"
#include "widgets/dialog.h"

class MainWorkbench;

/// Shows the colour under the pointer before and after the corrections, with a magnifier or the navigator.
/// Here the user also chooses the soft proof and the channels that the preview shows.
class DensitometerPage : public CblDialog {
 public:
  explicit DensitometerPage(MainWorkbench& workbench);

 private:
  void onCommand(int id) override;
  bool onContextMenu(int id, QPoint place) override;
  void showEvent(QShowEvent* event) override;

  Node content();
  ReadoutSpace readoutSpace() const;
  void chooseSpace(int space);
  void offerSpaces(QPoint place);
  void orientFrame(int id);
  /// Tells whether the rows stand for the inks of the soft proof, or for the preview's red, green and blue.
  bool proofsInks() const;
  bool switchesInks() const;
  bool switchesColors() const;
  void toggleChannel(std::optional<int> row);

  void followPreferences();
  void followPreview();
  void followView();
  void measure();
  void showButtons();
  void paintCloseUp(QPainter& painter, QSize size) const;
  void paintSwatch(QPainter& painter, QSize size) const;
  std::optional<Point> measuredPixel() const;

  MainWorkbench& workbench_;
  std::optional<ColorReader> reader_;
  bool isOutputCmyk_ = false;
  std::optional<DoublePoint> place_;  ///< where the pointer was last, in inches
  QImage swatch_;                     ///< before, after and printed, as the monitor must get them
  ScreenPicture wholePicture_;        ///< from before the zoom
};
