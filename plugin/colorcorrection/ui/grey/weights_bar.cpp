#include "colorcorrection/ui/grey/weights_bar.h"

#include <QKeyEvent>
#include <QPainter>

#include "colorcorrection/grey_conversion.h"
#include "colorcorrection/ui/wheel/color_painting.h"

WeightsBar::WeightsBar() {
  setFocusPolicy(Qt::StrongFocus);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  setCursor(Qt::SplitHCursor);
}

void WeightsBar::setWeights(const std::array<double, 3>& weights) {
  weights_ = weights;
  update();
}

void WeightsBar::setMarked(int channel) {
  marked_ = channel;
  update();
}

double WeightsBar::placeOf(const QMouseEvent& event) const {
  return (event.position().x() - bar().left()) / bar().width();
}

void WeightsBar::moveBorder(double place) {
  const auto before = weights_;
  moveGreyWeightBorder(weights_, border_, place);
  if (weights_ != before) emit edited();
}

void WeightsBar::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  border_ = placeOf(*event) < (placeOfBorder(0) + placeOfBorder(1)) / 2 ? 0 : 1;
  mouseMoveEvent(event);
}

void WeightsBar::mouseMoveEvent(QMouseEvent* event) {
  if (event->buttons() & Qt::LeftButton) moveBorder(placeOf(*event));
}

void WeightsBar::mouseReleaseEvent(QMouseEvent*) {
  emit released();
}

void WeightsBar::keyPressEvent(QKeyEvent* event) {
  const int step = (event->key() == Qt::Key_Right) - (event->key() == Qt::Key_Left);
  if (step != 0) return moveBorder(placeOfBorder(border_) + step / 100.0);
  if (event->key() != Qt::Key_Space) return event->ignore();
  border_ = 1 - border_;
  update();
}

void WeightsBar::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  const QRectF whole = bar();
  const auto xOf = [&](double place) { return whole.left() + place * whole.width(); };
  const std::array edges{0.0, placeOfBorder(0), placeOfBorder(1), 1.0};
  for (int channel = 0; channel < 3; ++channel) {
    const QRectF share(QPointF(xOf(edges[channel]), whole.top()),
                       QPointF(xOf(edges[channel + 1]), whole.bottom()));
    painter.fillRect(share, hueSwatch(120 * channel));
    if (channel == marked_)
      painter.fillRect(QRectF(share.left(), height() - 3, share.width(), 3), palette().highlight());
  }
  for (const int border : {0, 1}) {
    painter.setPen(QPen(palette().window(), 1.5));
    painter.setBrush(hasFocus() && border == border_ ? palette().highlight() : palette().text());
    painter.drawRoundedRect(QRectF(xOf(placeOfBorder(border)) - 4, 2, 8, height() - 4), 3, 3);
  }
}
