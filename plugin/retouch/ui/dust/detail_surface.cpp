#include "retouch/ui/dust/detail_surface.h"

#include <QPainter>

ToolScope DetailSurface::borrow(PreviewTool& tool) {
  borrowed_ = &tool;
  return ToolScope([this] { borrowed_ = pressed_ = nullptr; });
}

PreviewTool& DetailSurface::tool(Qt::KeyboardModifiers keys) const {
  PreviewTool* other = borrowed_ || !toolOfKeys_ ? borrowed_ : toolOfKeys_(keys);
  return other ? *other : own_;
}

void DetailSurface::press(const PreviewPointer& pointer) {
  pressed_ = &tool(pointer.modifiers);
  pressed_->press(inPicture(pointer));
}

void DetailSurface::release(const PreviewPointer& pointer) {
  PreviewTool& released = pressedTool();
  pressed_ = nullptr;
  released.release(inPicture(pointer));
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
  if (const PreviewTool& other = tool(); &other != &own_) other.paint(painter, pixelsPerPoint / toView.m11());
  painter.restore();
}
