#include "retouch/ui/dust/navigator_tool.h"

#include <QPainter>

#include "retouch/ui/dust/detail_surface.h"

namespace {

constexpr double snapReach = 5;
constexpr QColor gridColor(255, 0, 0, 150), viewColor(255, 255, 0), hoverColor(0, 128, 255);

bool contains(const Rect& rect, QPointF place) {
  return QRectF(toQRect(rect)).contains(place);
}

void setPen(QPainter& painter, QColor color, double width) {
  QPen pen(color, width, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin);
  pen.setCosmetic(true);
  painter.setPen(pen);
}

}  // namespace

Rect NavigatorTool::tileAt(QPointF place) const {
  const int width = std::max(rectWidth(view_), 1), height = std::max(rectHeight(view_), 1);
  const Point inside = pinPointInRect({int(place.x()), int(place.y())}, frame_);
  const int left = inside.x - (inside.x - frame_.left) % width,
            top = inside.y - (inside.y - frame_.top) % height;
  return moveRectInside({left, top, left + width, top + height}, frame_);
}

void NavigatorTool::hover(const PreviewPointer& pointer) {
  hovered_.reset();
  if (contains(frame_, pointer.position) && !contains(view_, pointer.position))
    hovered_ = tileAt(pointer.position);
}

void NavigatorTool::press(const PreviewPointer& pointer) {
  if (pointer.button != Qt::LeftButton || !contains(frame_, pointer.position)) return;
  hovered_.reset();
  if (!contains(view_, pointer.position)) moved_(tileAt(pointer.position));
  grip_ = pointer.position - QPointF(view_.left, view_.top);
}

void NavigatorTool::drag(const PreviewPointer& pointer) {
  if (!grip_) return;
  const QPoint corner = (pointer.position - *grip_).toPoint();
  const Rect free =
      moveRectInside(offsetRect(view_, corner.x() - view_.left, corner.y() - view_.top), frame_);
  const Rect tile = tileAt(QRectF(toQRect(free)).center());
  const bool snaps = std::max(std::abs(tile.left - free.left), std::abs(tile.top - free.top)) <
                     snapReach * pointer.pixelsPerPoint;
  moved_(snaps ? tile : free);
}

QCursor NavigatorTool::cursor(const PreviewPointer& pointer) const {
  return contains(view_, pointer.position) && view_ != frame_ ? Qt::SizeAllCursor : Qt::ArrowCursor;
}

void NavigatorTool::paint(QPainter& painter, double pixelsPerPoint) const {
  if (rectWidth(view_) <= 0 || rectHeight(view_) <= 0) return;
  painter.setRenderHint(QPainter::Antialiasing, false);
  setPen(painter, gridColor, 1);
  for (int x = frame_.left + rectWidth(view_); x < frame_.right; x += rectWidth(view_))
    painter.drawLine(x, frame_.top, x, frame_.bottom);
  for (int y = frame_.top + rectHeight(view_); y < frame_.bottom; y += rectHeight(view_))
    painter.drawLine(frame_.left, y, frame_.right, y);
  const auto outline = [&](const Rect& rect, QColor color) {
    setPen(painter, color, 2);
    painter.drawRect(
        QRectF(toQRect(rect)).adjusted(pixelsPerPoint, pixelsPerPoint, -pixelsPerPoint, -pixelsPerPoint));
  };
  if (hovered_) outline(*hovered_, hoverColor);
  outline(view_, viewColor);
}
