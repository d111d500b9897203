#include "workbench/detail/detail_pane.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <cmath>

#include "widgets/look/look.h"

DetailPane::DetailPane() {
  setMinimumSize(120, 110);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  setCursor(Qt::OpenHandCursor);
}

void DetailPane::showPicture(const DetailPicture& picture, const Rect& view, int zoom) {
  picture_ = picture;
  view_ = view;
  zoom_ = zoom;
  update();
}

void DetailPane::showProblem(const std::string& text) {
  problem_ = QString::fromStdString(text);
  update();
}

PixelSize DetailPane::room(int zoom) const {
  const auto pixels = [&](int points) { return int(std::ceil(points * devicePixelRatio() / zoom)); };
  return {pixels(width()), pixels(height())};
}

void DetailPane::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), pictureGround);
  if (!problem_.isEmpty()) {
    painter.drawText(rect().adjusted(4, 4, -4, -4), Qt::AlignCenter | Qt::TextWordWrap, problem_);
    return;
  }
  const double scale = zoom_ / devicePixelRatio();
  const PixelSize all = room(zoom_);
  painter.scale(scale, scale);
  painter.translate((all.width - rectWidth(view_)) / 2, (all.height - rectHeight(view_)) / 2);
  painter.drawImage(picture_.corner.x - view_.left, picture_.corner.y - view_.top, picture_.image);
}

void DetailPane::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  grip_ = event->position();
  isPulling_ = event->modifiers().testFlag(Qt::ShiftModifier);
  emit held(!isPulling_);
}

void DetailPane::mouseMoveEvent(QMouseEvent* event) {
  if (!grip_) return;
  const QPointF way = event->position() - *grip_;
  if (!isPulling_ && way.manhattanLength() < QApplication::startDragDistance()) return;
  if (!std::exchange(isPulling_, true)) emit held(false);
  const double pointsPerPixel = zoom_ / devicePixelRatio();
  const QPoint step = (way / pointsPerPixel).toPoint();
  *grip_ += QPointF(step) * pointsPerPixel;
  if (!step.isNull()) emit pulled(step);
}

void DetailPane::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  grip_.reset();
  emit held(false);
}
