/*
 * Paints a small picture of a calibration target with a frame and four corner handles, and reports
 * a click on it. Choosing a kind stores it and asks for a repaint. Painting then takes the windows
 * of that kind, scales their places to the widget and colours each by its row and column alone, so
 * no measured or reference colours are involved.
 */
#include "calibration/ui/target_sketch.h"

#include <QMouseEvent>
#include <QPainter>

#include "calibration/target_patches.h"

namespace {

QColor grey(double level) {
  return QColor::fromHsvF(0, 0, float(level));
}

QColor it8Color(const TargetWindow& window) {
  const auto row = float(window.row), column = float(window.column);
  if (window.row == 12) return grey(0.92 - column / 26);
  const std::size_t group = window.column / 4;
  if (group < 3)
    return QColor::fromHsvF(row / 12, float(window.column % 4 + 1) / (5 + float(group)),
                            0.35F + 0.25F * float(group));
  // Columns 12 to 21 have one entry each, so outside row 12 no higher column may come here. The -1
  // means no hue and makes column 15 a grey scale.
  constexpr float hues[] = {0.53F, 0.88F, 0.14F, -1, 0.0F, 0.36F, 0.65F, 0.07F, 0.05F, 0.09F};
  const float hue = hues[window.column - 12];
  if (hue < 0) return grey(0.9 - row / 15);
  return QColor::fromHsvF(hue, window.column < 19 ? 0.08F + row / 14 : 0.4F,
                          0.92F - row / (window.column < 19 ? 40 : 18));
}

QColor wmProColor(const TargetWindow& window) {
  const auto row = float(window.row), column = float(window.column);
  // This test has to come first: row 9 also counts as rim below and would become flat grey.
  if (window.row == 9 && window.column >= 2 && window.column <= 12) return grey(0.95 - (column - 2) / 12);
  if (window.row % 9 == 0 || window.column % 13 == 0) return grey(0.72);
  return QColor::fromHsvF(column / 13, 0.25F + row / 16, 0.95F - row / 16);
}

}  // namespace

TargetSketch::TargetSketch() {
  setMinimumSize(288, 200);
  setCursor(Qt::PointingHandCursor);
}

void TargetSketch::setKind(TargetKind kind) {
  kind_ = kind;
  update();
}

void TargetSketch::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), grey(0.47));
  const QRectF grid = QRectF(rect()).adjusted(14, 14, -14, -14);
  // Each patch grows by 22% of a column on every side, which narrows the space between neighbours.
  const double gap = grid.width() / (kind_ == TargetKind::it8 ? 24 : 14) * 0.22;
  const auto paintPatch = [&](const DoubleRect& place, const QColor& color) {
    const QRectF window(grid.x() + place.x * grid.width(), grid.y() + place.y * grid.height(),
                        place.width * grid.width(), place.height * grid.height());
    painter.fillRect(window.adjusted(-gap, -gap, gap, gap), color);
  };
  painter.setRenderHint(QPainter::Antialiasing);
  for (const TargetWindow& window : targetWindows(kind_))
    paintPatch(window.place, kind_ == TargetKind::it8 ? it8Color(window) : wmProColor(window));
  paintPatch(whiteMarkerRect(kind_), Qt::white);
  paintPatch(blackMarkerRect(kind_), Qt::black);

  painter.setPen(Qt::white);
  painter.drawRect(grid);
  painter.setPen(Qt::black);
  painter.setBrush(Qt::white);
  for (const QPointF corner : {grid.topLeft(), grid.topRight(), grid.bottomRight(), grid.bottomLeft()})
    painter.drawRect(QRectF(corner - QPointF(3.5, 3.5), QSizeF(7, 7)));
}

// Releasing outside the widget sends nothing, so a press can still be taken back by moving away.
void TargetSketch::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton && rect().contains(event->pos())) emit edited();
}
