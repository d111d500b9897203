#include "widgets/controls/spin.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QStyle>

CblSpin::CblSpin(int minimum, int maximum) {
  setRange(minimum, maximum);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize CblSpin::sizeHint() const {
  int height = fontMetrics().height() + 8;
  return {height * 2 / 3, height};
}

void CblSpin::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  auto drawArrow = [&](double tipY, double baseY, SliderAction action, bool atEnd) {
    QPalette::ColorGroup group = isEnabled() && !atEnd ? QPalette::Active : QPalette::Disabled;
    QPalette::ColorRole role = pressed_ == action ? QPalette::Highlight : QPalette::ButtonText;
    double middle = width() / 2.0;
    double half = width() / 4.0;
    painter.setPen(QPen(palette().color(group, role), 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygonF({{middle - half, baseY}, {middle, tipY}, {middle + half, baseY}}));
  };
  double middle = height() / 2.0;
  double gap = height() / 8.0;
  double rise = width() / 4.0;
  drawArrow(middle - gap - rise, middle - gap, SliderSingleStepAdd, value() == maximum());
  drawArrow(middle + gap + rise, middle + gap, SliderSingleStepSub, value() == minimum());
}

void CblSpin::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  pressed_ = event->position().y() < height() / 2.0 ? SliderSingleStepAdd : SliderSingleStepSub;
  triggerAction(pressed_);
  setRepeatAction(pressed_);
  update();
}

void CblSpin::mouseReleaseEvent(QMouseEvent*) {
  setRepeatAction(SliderNoAction);
  pressed_ = SliderNoAction;
  update();
}
