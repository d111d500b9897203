#pragma once

#include <QColor>
#include <QRectF>

#include "imaging/numbers/hue.h"

class QPainter;

// What wheels, bars and colour fields are painted with, at any size.

QColor toQColor(const HslColor& color);

/// What stands for a hue, given in degrees, on a dark ground.
QColor hueSwatch(int hue);

/// Hues around a middle grey, in full at the rim. Red lies at the right, and yellow follows it clockwise.
void paintHueDisc(QPainter& painter, const QRectF& disc);

/// A ring that can be seen on every colour, and grows under the pointer.
void paintColorHandle(QPainter& painter, QPointF centre, bool isHovered);
/// The same across an upright bar.
void paintBarHandle(QPainter& painter, const QRectF& bar, double y, bool isHovered);
