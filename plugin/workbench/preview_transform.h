#pragma once

#include <QPolygonF>
#include <QTransform>
#include <cmath>

#include "imaging/geometry/preview_geometry.h"

/// It leads from inches of the picture to preview pixels as the user sees them, without rounding.
inline QTransform imageToPreview(const PreviewGeometry& preview) {
  const auto& [area, shown, isZoomed, orientation] = preview;
  if (shown.width <= 0 || shown.height <= 0) return {};
  const double width = rectWidth(area), height = rectHeight(area);
  QTransform transform = QTransform::fromTranslate(-shown.x, -shown.y) *
                         QTransform::fromScale(width / shown.width, height / shown.height);
  if (orientation.mirrorX) transform *= QTransform(-1, 0, 0, 1, width, 0);
  if (orientation.mirrorY) transform *= QTransform(1, 0, 0, -1, 0, height);
  if (orientation.turn) transform *= QTransform(0, 1, -1, 0, height, 0);
  return transform;
}

inline QPointF toPreview(DoublePoint point, const PreviewGeometry& preview) {
  return imageToPreview(preview).map(QPointF(point.x, point.y));
}

inline DoublePoint toImage(QPointF position, const PreviewGeometry& preview) {
  const QPointF point = imageToPreview(preview).inverted().map(position);
  return {point.x(), point.y()};
}

/// The preview's pixel that a position lies in.
inline Point previewPixelAt(QPointF position) {
  return {int(std::floor(position.x())), int(std::floor(position.y()))};
}

/// The preview's pixels as the user sees them.
inline QRectF seenRect(const PreviewGeometry& preview) {
  const Rect area = previewArea(preview.area, preview.orientation);
  return QRect(0, 0, rectWidth(area), rectHeight(area));
}

inline double inchesPerPixel(const PreviewGeometry& preview) {
  return preview.shown.width / std::max(1, rectWidth(preview.area));
}

/// The upright rectangle between two points of the preview, in inches, as far as the preview shows it.
inline DoubleRect imageRectBetween(QPointF first, QPointF second, const PreviewGeometry& preview) {
  const QRectF band = QRectF(first, second).normalized() & seenRect(preview);
  const QRectF rect = imageToPreview(preview).inverted().mapRect(band);
  return intersectRectDouble({rect.x(), rect.y(), rect.width(), rect.height()}, preview.shown);
}
