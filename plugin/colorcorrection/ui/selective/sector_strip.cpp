#include "colorcorrection/ui/selective/sector_strip.h"

#include <QKeyEvent>
#include <QPainter>

#include "colorcorrection/ui/wheel/color_painting.h"
#include "widgets/look/look.h"

SectorStrip::SectorStrip() {
  setFocusPolicy(Qt::StrongFocus);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void SectorStrip::setSectors(const SectorGrid& grid, const SectorChoice& choice) {
  grid_ = grid;
  choice_ = choice;
  update();
}

int SectorStrip::sectorAt(double x) const {
  return std::clamp(int(x * grid_.sectors / width()), 0, grid_.sectors - 1);
}

void SectorStrip::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  const int sector = sectorAt(event->position().x());
  event->modifiers() & Qt::ShiftModifier ? choice_.toggle(sector) : choice_.select(sector, false);
  emit edited();
}

void SectorStrip::keyPressEvent(QKeyEvent* event) {
  const int step = (event->key() == Qt::Key_Right) - (event->key() == Qt::Key_Left);
  if (step == 0) return event->ignore();
  choice_.select((choice_.current + step + grid_.sectors) % grid_.sectors,
                 event->modifiers() & Qt::ShiftModifier);
  emit edited();
}

void SectorStrip::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  const double cellWidth = double(width()) / grid_.sectors;
  for (int sector = 0; sector < grid_.sectors; ++sector) {
    const QRectF cell(sector * cellWidth, 0, cellWidth, height());
    const bool isSelected = choice_.selected[sector];
    const double inset = isSelected ? 3.5 : 6;
    painter.setPen(Qt::NoPen);
    painter.setBrush(hueSwatch(grid_.hueOf(sector)).darker(isSelected ? 100 : 125));
    painter.drawRoundedRect(cell.adjusted(3, inset, -3, -inset), cornerRadius, cornerRadius);
    if (grid_.values[sector] != SectorValues()) {
      painter.setPen(QPen(QColor(0, 0, 0, 170), 1));
      painter.setBrush(Qt::white);
      painter.drawEllipse(cell.center(), 3, 3);
    }
    if (!isSelected) continue;
    painter.setPen(QPen(sector == choice_.current ? palette().text() : palette().highlight(), 1.6));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(cell.adjusted(1, 1, -1, -1), cornerRadius + 2, cornerRadius + 2);
  }
}
