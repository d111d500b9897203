/*
 * Paints a line one pixel thick through the middle of the widget, upright for `VLine` and level
 * otherwise, replacing the frame's own drawing.
 */
#include "qtdialogs/controls/separator.h"

#include <QPainter>

CblSeparator::CblSeparator(Shape direction, QWidget* parent) : QFrame(parent) {
  setFrameShape(direction);
}

void CblSeparator::paintEvent(QPaintEvent*) {
  const QRect line =
      frameShape() == VLine ? QRect(width() / 2, 0, 1, height()) : QRect(0, height() / 2, width(), 1);
  QPainter(this).fillRect(line, palette().mid());
}
