#include "colorcorrection/ui/masks/gesture_trail.h"

#include <QPainter>
#include <utility>

namespace {

/// Pixels of the screen by which a line may reach beyond its way.
constexpr int penReach = 3;

QRect grown(const QRect& rect) {
  return rect.adjusted(-penReach, -penReach, penReach, penReach);
}

}  // namespace

void GestureTrail::paint(QPainter& painter, const Draw& draw) {
  const double ratio = painter.device()->devicePixelRatio();
  const QSize size = QSize(painter.device()->width(), painter.device()->height()) * ratio;
  const QTransform view = painter.transform() * QTransform::fromScale(ratio, ratio);
  QRect stale =
      changed_.isNull() ? QRect() : grown(view.mapRect(std::exchange(changed_, {})).toAlignedRect());
  if (std::exchange(view_, view) != view || sheet_.size() != size) {
    sheet_ = QImage(size, QImage::Format_ARGB32_Premultiplied);
    stale = sheet_.rect();
  }
  if (!stale.isEmpty()) {
    QPainter onSheet(&sheet_);
    onSheet.setClipRect(stale);
    onSheet.setCompositionMode(QPainter::CompositionMode_Source);
    onSheet.fillRect(stale, Qt::transparent);
    onSheet.setCompositionMode(QPainter::CompositionMode_SourceOver);
    onSheet.setTransform(view);
    draw(onSheet, view.inverted().mapRect(QRectF(grown(stale))));
  }
  painter.save();
  painter.setTransform(QTransform::fromScale(1 / ratio, 1 / ratio));
  painter.drawImage(0, 0, sheet_);
  painter.restore();
}
