/*
 * Turns HSL colours into Qt's and paints the parts that wheels and bars share. Hues pass through
 * toQColor(), and both handles through strokeTwice(). The painting functions leave their pen and
 * brush set on the painter.
 */
#include "colorcorrection/ui/wheel/color_painting.h"

#include <QPainter>
#include <algorithm>

namespace {

/// White on black.
void strokeTwice(QPainter& painter, bool isHovered, const auto& draw) {
  painter.setBrush(Qt::NoBrush);
  // In both sizes 0.9 points of black remain on each side of the white line: (3.4 - 1.6) / 2 and
  // (4.2 - 2.4) / 2.
  painter.setPen(QPen(QColor(0, 0, 0, 200), isHovered ? 4.2 : 3.4));
  draw();
  painter.setPen(QPen(Qt::white, isHovered ? 2.4 : 1.6));
  draw();
}

}  // namespace

QColor toQColor(const HslColor& color) {
  const RgbDouble rgb = hslToRgb(color);
  const auto unit = [](double value) { return float(std::clamp(value, 0.0, 1.0)); };
  return QColor::fromRgbF(unit(rgb.red), unit(rgb.green), unit(rgb.blue));
}

QColor hueSwatch(int hue) {
  // A hue of -30 becomes 330 and 360 becomes 0; below -360 the result would be negative.
  return toQColor({(hue + 360) % 360 / 360.0, 0.72, 0.56});
}

void paintHueDisc(QPainter& painter, const QRectF& disc) {
  QConicalGradient hues(disc.center(), 0);
  // The gradient turns counter-clockwise, so the hues go in backwards: yellow, 1/6, sits at stop
  // 5/6 and thus 60 degrees clockwise from red.
  for (int i = 0; i <= 6; ++i) hues.setColorAt(i / 6.0, toQColor({(6 - i) / 6.0, 1, 0.5}));
  QRadialGradient grey(disc.center(), disc.width() / 2);
  grey.setColorAt(0, QColor(128, 128, 128));
  grey.setColorAt(1, QColor(128, 128, 128, 0));
  painter.setPen(Qt::NoPen);
  for (const QBrush& brush : {QBrush(hues), QBrush(grey)}) {
    painter.setBrush(brush);
    painter.drawEllipse(disc);
  }
}

void paintColorHandle(QPainter& painter, QPointF centre, bool isHovered) {
  const double radius = isHovered ? 5 : 4;
  strokeTwice(painter, isHovered, [&] { painter.drawEllipse(centre, radius, radius); });
}

void paintBarHandle(QPainter& painter, const QRectF& bar, double y, bool isHovered) {
  const QRectF handle(bar.left() - 1, y - 2.5, bar.width() + 2, 5);
  strokeTwice(painter, isHovered, [&] { painter.drawRoundedRect(handle, 2, 2); });
}
