#pragma once

#include <QWidget>

#include "colorcorrection/sector_grid.h"
#include "colorcorrection/ui/selective/sector_choice.h"

/// All sectors of a grid side by side, to choose from. Those that have values carry a dot.
class SectorStrip : public QWidget {
  Q_OBJECT
 public:
  SectorStrip();

  void setSectors(const SectorGrid& grid, const SectorChoice& choice);
  const SectorChoice& choice() const { return choice_; }
  int sectorAt(double x) const;

  QSize sizeHint() const override { return {240, 30}; }

 signals:
  void edited();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  SectorGrid grid_;
  SectorChoice choice_;
};
