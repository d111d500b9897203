#pragma once

#include <QColor>
#include <QPalette>
#include <QRectF>
#include <cstdint>

class QPainter;
class QPixmap;
class QWidget;

/// What a channel is drawn in on the dark ground of a graph: 0 is the master, 1 to 3 are red, green and blue
/// or their inks.
QColor graphChannelColor(int channel, bool rgbModel, const QPalette& palette);
/// Gives the colour of several channels together; bit 0 of `selection` is the master.
QColor graphSelectionColor(std::uint8_t selection, bool rgbModel, const QPalette& palette);

QColor withAlpha(QColor color, double alpha);
QColor mixedColor(QColor from, QColor to, double share);

/// A clear picture with the widget's pixels, for what it needn't draw each time.
QPixmap emptyBackdrop(const QWidget& widget);
/// The ground of a graph, with a grid of so many fields.
void drawGraphGround(QPainter& painter, const QRectF& plot, int columns, int rows, const QPalette& palette);
/// The middle of the screen's pixel at `position`, where a hairline is sharp.
double onScreenPixel(double position, const QPainter& painter);
