#include "retouch/ui/dust/detail_surface.h"

#include <QPainter>

ToolScope DetailSurface::borrow(PreviewTool& tool) {
  borrowed_ = &tool;
  return ToolScope([this] { borrowed_ = nullptr; });
}

PreviewPointer DetailSurface::inPicture(PreviewPointer pointer) const {
  const QTransform toPicture = toView_().inverted();
  pointer.position = toPicture.map(pointer.position);
  pointer.pixelsPerPoint *= toPicture.m11();
  return pointer;
}

void DetailSurface::paint(QPainter& painter, double pixelsPerPoint) const {
  const QTransform toView = toView_();
  painter.save();
  painter.setTransform(toView, true);
  own_.paint(painter, pixelsPerPoint / toView.m11());
  paintOver_(painter);
  if (borrowed_) borrowed_->paint(painter, pixelsPerPoint / toView.m11());
  painter.restore();
}
