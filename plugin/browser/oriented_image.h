#pragma once

#include <QImage>
#include <QPainter>

#include "imaging/geometry/orientation.h"
#include "widgets/picture/scaled_picture.h"

inline QSize orientedSize(QSize size, const PreviewOrientation& orientation) {
  return orientationEntry(orientation).turn ? size.transposed() : size;
}

/// Draws the whole image into `target`, mirrored and turned.
inline void drawOrientedImage(QPainter& painter, const QImage& image, const PreviewOrientation& orientation,
                              const QRectF& target) {
  const QSizeF seen = orientedSize(image.size(), orientation);
  painter.save();
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.translate(target.topLeft());
  painter.scale(target.width() / seen.width(), target.height() / seen.height());
  painter.setTransform(orientingTransform(image.size(), orientationEntry(orientation)), true);
  painter.drawImage(0, 0, image);
  painter.restore();
}
