#include "workbench/detail/detail_place_tool.h"

#include <QPainter>

#include "workbench/preview_transform.h"

void DetailPlaceTool::showArea(const DoubleRect& area) {
  if (std::exchange(area_, area) != area) workbench_.repaintTools();
}

void DetailPlaceTool::drag(const PreviewPointer& pointer) {
  if (pointer.button != Qt::LeftButton || workbench_.preview().isEmpty()) return;
  move_(toImage(pointer.position, workbench_.preview().geometry));
}

void DetailPlaceTool::paint(QPainter& painter, double pixelsPerPoint) const {
  if (workbench_.preview().isEmpty() || area_.width <= 0) return;
  const QRectF outline = imageToPreview(workbench_.preview().geometry)
                             .mapRect(QRectF(area_.x, area_.y, area_.width, area_.height));
  // Light on dark, so that it is seen on any picture.
  painter.setBrush(Qt::NoBrush);
  painter.setPen(QPen(QColor(0, 0, 0, 160), 3.5 * pixelsPerPoint));
  painter.drawRect(outline);
  painter.setPen(QPen(Qt::white, 1.5 * pixelsPerPoint));
  painter.drawRect(outline);
}
