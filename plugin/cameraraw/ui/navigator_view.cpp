#include "cameraraw/ui/navigator_view.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>

#include "widgets/picture/draw_bitmap.h"

void NavigatorView::setOverview(Overview overview) {
  overview_ = std::move(overview);
  setCursor(Qt::SizeAllCursor);
  update();
}

void NavigatorView::setVisiblePart(const DoubleRect& area) {
  visible_ = area;
  update();
}

QTransform NavigatorView::placement() const {
  const QSizeF picture(overview_.screen->width(), overview_.screen->height());
  const double scale = std::min(width() / picture.width(), height() / picture.height());
  const QSizeF spare = size() - picture * scale;
  return QTransform::fromTranslate(spare.width() / 2, spare.height() / 2).scale(scale, scale);
}

QRectF NavigatorView::mark() const {
  const Rect pixels = imageRectToPreviewRect(visible_, overview_.geometry, Oriented::yes);
  return placement().mapRect(QRectF(pixels.left, pixels.top, rectWidth(pixels), rectHeight(pixels)));
}

void NavigatorView::paintEvent(QPaintEvent*) {
  if (!overview_.screen) return;
  const QImage picture = sharedImage(overview_.screen);
  const QRectF whole = placement().mapRect(QRectF(picture.rect()));
  QPainter painter(this);
  painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
  painter.drawImage(whole, picture);

  QPainterPath outside;
  outside.addRect(whole);
  outside.addRect(mark());
  painter.fillPath(outside, QColor(0, 0, 0, 110));
  painter.setPen(QPen(Qt::white, 1.5));
  painter.drawRect(mark().adjusted(0.75, 0.75, -0.75, -0.75));
}

void NavigatorView::mousePressEvent(QMouseEvent* event) {
  if (!overview_.screen || event->button() != Qt::LeftButton) return;
  const bool isOnMark = mark().contains(event->position());
  grip_ = isOnMark ? mark().center() - event->position() : QPointF();
  if (!isOnMark) mouseMoveEvent(event);
}

void NavigatorView::mouseMoveEvent(QMouseEvent* event) {
  if (!overview_.screen || !event->buttons().testFlag(Qt::LeftButton)) return;
  const QPoint centre = placement().inverted().map(event->position() + grip_).toPoint();
  emit centreMoved(previewPointToImagePoint({centre.x(), centre.y()}, overview_.geometry));
}
