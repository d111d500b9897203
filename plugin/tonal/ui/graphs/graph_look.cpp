#include "tonal/ui/graphs/graph_look.h"

#include <QPainter>
#include <QWidget>
#include <cmath>

QColor graphChannelColor(int channel, bool rgbModel, const QPalette& palette) {
  constexpr QRgb lights[] = {0xF2554B, 0x4FC45A, 0x5588FF};
  constexpr QRgb inks[] = {0x2FBCDD, 0xE254B0, 0xEBCB45};
  if (channel < 1 || channel > 3) return palette.color(QPalette::Active, QPalette::Text);
  return (rgbModel ? lights : inks)[channel - 1];
}

QColor graphSelectionColor(std::uint8_t selection, bool rgbModel, const QPalette& palette) {
  constexpr int allColors = 0b1110;
  for (int channel = 1; channel <= 3; ++channel) {
    if ((selection & allColors) == 1 << channel) return graphChannelColor(channel, rgbModel, palette);
    // Two colours mix to the opposite of the third.
    if ((~selection & allColors) == 1 << channel) return graphChannelColor(channel, !rgbModel, palette);
  }
  return graphChannelColor(0, rgbModel, palette);
}

QColor withAlpha(QColor color, double alpha) {
  color.setAlphaF(float(alpha));
  return color;
}

QColor mixedColor(QColor from, QColor to, double share) {
  const auto part = [share](int a, int b) { return qRound(a + (b - a) * share); };
  return {part(from.red(), to.red()), part(from.green(), to.green()), part(from.blue(), to.blue())};
}

double onScreenPixel(double position, const QPainter& painter) {
  const double scale = painter.device()->devicePixelRatioF();
  return (std::floor(position * scale) + 0.5) / scale;
}

QPixmap emptyBackdrop(const QWidget& widget) {
  QPixmap backdrop(widget.size() * widget.devicePixelRatioF());
  backdrop.setDevicePixelRatio(widget.devicePixelRatioF());
  backdrop.fill(Qt::transparent);
  return backdrop;
}

void drawGraphGround(QPainter& painter, const QRectF& plot, int columns, int rows, const QPalette& palette) {
  painter.fillRect(plot, palette.base());
  const auto choosePen = [&](int line, int fields) {
    const bool isQuarter = line * 4 % fields == 0;
    painter.setPen(QPen(withAlpha(palette.mid().color(), isQuarter ? 0.75 : 0.3), 0));
  };
  for (int column = 1; column < columns; ++column) {
    const double x = onScreenPixel(plot.left() + plot.width() * column / columns, painter);
    choosePen(column, columns);
    painter.drawLine(QLineF(x, plot.top(), x, plot.bottom()));
  }
  for (int row = 1; row < rows; ++row) {
    const double y = onScreenPixel(plot.top() + plot.height() * row / rows, painter);
    choosePen(row, rows);
    painter.drawLine(QLineF(plot.left(), y, plot.right(), y));
  }
}
