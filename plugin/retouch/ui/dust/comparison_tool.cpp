#include "retouch/ui/dust/comparison_tool.h"

#include <QPainter>

#include "retouch/ui/dust/detail_surface.h"
#include "widgets/look/look.h"

namespace {

constexpr double handleReach = 4;

Rect draggedRect(Rect rect, DragHandle handle, QPoint way, const Rect& limits) {
  using enum DragHandle;
  if (handle == whole) return moveRectInside(offsetRect(rect, way.x(), way.y()), limits);
  if (handle == topLeft || handle == left || handle == bottomLeft) rect.left += way.x();
  if (handle == topRight || handle == right || handle == bottomRight) rect.right += way.x();
  if (handle == topLeft || handle == top || handle == topRight) rect.top += way.y();
  if (handle == bottomLeft || handle == bottom || handle == bottomRight) rect.bottom += way.y();
  return clipRectTo({std::min(rect.left, rect.right), std::min(rect.top, rect.bottom),
                     std::max(rect.left, rect.right), std::max(rect.top, rect.bottom)},
                    limits);
}

}  // namespace

std::optional<DragHandle> hitTestComparisonRect(const Rect& rect, QPointF point, double reach) {
  using enum DragHandle;
  if (!QRectF(toQRect(rect)).adjusted(-reach, -reach, reach, reach).contains(point)) return {};
  const auto sideOf = [&](double at, int first, int last) {
    return at <= first + reach ? 0 : at >= last - reach ? 2 : 1;
  };
  constexpr DragHandle handles[3][3] = {
      {topLeft, top, topRight}, {left, whole, right}, {bottomLeft, bottom, bottomRight}};
  return handles[sideOf(point.y(), rect.top, rect.bottom)][sideOf(point.x(), rect.left, rect.right)];
}

void ComparisonTool::setView(const Rect& view) {
  if (compared_)
    compared_ = clipRectTo(
        moveRectInside(offsetRect(*compared_, view.left - view_.left, view.top - view_.top), view), view);
  view_ = view;
}

void ComparisonTool::setComparing(bool isComparing) {
  compared_.reset();
  if (isComparing) compared_ = insetRect(view_, rectWidth(view_) / 8 * 3, rectHeight(view_) / 8 * 3);
}

std::optional<DragHandle> ComparisonTool::handleAt(const PreviewPointer& pointer) const {
  if (!compared_) return {};
  return hitTestComparisonRect(*compared_, pointer.position, handleReach * pointer.pixelsPerPoint);
}

void ComparisonTool::press(const PreviewPointer& pointer) {
  if (pointer.button != Qt::LeftButton) return;
  if (const auto handle = handleAt(pointer)) grip_ = {*handle, pointer.position, *compared_};
  isHeld_ = !grip_;
}

void ComparisonTool::drag(const PreviewPointer& pointer) {
  if (grip_)
    compared_ = draggedRect(grip_->rect, grip_->handle, (pointer.position - grip_->start).toPoint(), view_);
}

bool ComparisonTool::cancel() {
  const bool wasDragging = std::exchange(grip_, {}).has_value();
  return std::exchange(isHeld_, false) || wasDragging;
}

QCursor ComparisonTool::cursor(const PreviewPointer& pointer) const {
  // In the order of the handles.
  constexpr Qt::CursorShape shapes[] = {Qt::SizeAllCursor,   Qt::SizeFDiagCursor, Qt::SizeVerCursor,
                                        Qt::SizeBDiagCursor, Qt::SizeHorCursor,   Qt::SizeFDiagCursor,
                                        Qt::SizeVerCursor,   Qt::SizeBDiagCursor, Qt::SizeHorCursor};
  const auto handle = grip_ ? grip_->handle : handleAt(pointer);
  return handle ? shapes[int(*handle)] : Qt::ArrowCursor;
}

void ComparisonTool::paint(QPainter& painter, double) const {
  const auto draw = [&](const QImage& image, const Rect& part) {
    const QRect there = toQRect(part) & image.rect().translated(pictures_.corner.x, pictures_.corner.y);
    if (!there.isEmpty())
      painter.drawImage(there, image, there.translated(-pictures_.corner.x, -pictures_.corner.y));
  };
  painter.setRenderHint(QPainter::Antialiasing, false);
  painter.fillRect(painter.transform().inverted().mapRect(QRectF(painter.viewport())), pictureGround);
  if (showsInfrared_ && !pictures_.infrared.isNull()) return draw(pictures_.infrared, view_);
  if (isHeld_ || compared_) draw(pictures_.original, view_);
  if (!isHeld_) draw(pictures_.cleaned, compared_.value_or(view_));
  if (!compared_) return;
  for (QPen pen : {QPen(Qt::black, 3), QPen(Qt::white, 1)}) {
    pen.setCosmetic(true);
    painter.setPen(pen);
    painter.drawRect(QRectF(toQRect(*compared_)));
  }
}
