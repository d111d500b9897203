#include "widgets/controls/slider.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "widgets/look/look.h"

static constexpr double handleRadius = 5.5;
static constexpr double endRoom = 7;
static constexpr int thickness = 20;

CblSlider::CblSlider(int minimum, int maximum, Qt::Orientation orientation) {
  setOrientation(orientation);
  setRange(minimum, maximum);
  setPageStep(std::max(1, (maximum - minimum) / 10));
  setFocusPolicy(Qt::StrongFocus);
  setAttribute(Qt::WA_Hover);
  QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  setSizePolicy(orientation == Qt::Horizontal ? policy : policy.transposed());
}

void CblSlider::setNeutral(int position) {
  neutral_ = position;
  if (!default_) default_ = position;
  update();
}

void CblSlider::setRamp(std::vector<QColor> colors) {
  ramp_ = std::move(colors);
  update();
}

QSize CblSlider::sizeHint() const {
  return oriented({120, thickness});
}

QSize CblSlider::minimumSizeHint() const {
  return oriented({60, thickness});
}

void CblSlider::showEvent(QShowEvent*) {
  if (!default_) default_ = hasInnerNeutral() ? neutral_ : value();
}

double CblSlider::placeOf(int position) const {
  double range = std::max(1.0, static_cast<double>(maximum()) - minimum());
  double fraction = std::clamp((static_cast<double>(position) - minimum()) / range, 0.0, 1.0);
  return endRoom + fraction * (oriented(size()).width() - 2 * endRoom);
}

double CblSlider::placeOf(const QMouseEvent& event) const {
  return orientation() == Qt::Horizontal ? event.position().x() : height() - event.position().y();
}

void CblSlider::moveTo(double place) {
  double fraction = std::clamp((place - endRoom) / (oriented(size()).width() - 2 * endRoom), 0.0, 1.0);
  setSliderPosition(static_cast<int>(std::lround(std::lerp(minimum(), maximum(), fraction))));
}

void CblSlider::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  setSliderDown(true);
  pointerPlace_ = placeOf(*event);
  handlePlace_ = placeOf(value());
  if (std::abs(pointerPlace_ - handlePlace_) > endRoom) moveTo(handlePlace_ = pointerPlace_);
  update();
}

void CblSlider::mouseMoveEvent(QMouseEvent* event) {
  if (!isSliderDown()) return;
  double step = placeOf(*event) - pointerPlace_;
  pointerPlace_ += step;
  handlePlace_ += event->modifiers() & Qt::ShiftModifier ? step / 10 : step;
  moveTo(handlePlace_);
}

void CblSlider::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) setSliderDown(false);
  update();
}

void CblSlider::mouseDoubleClickEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  setSliderDown(true);
  setSliderPosition(default_.value_or(neutral_));
  setSliderDown(false);
}

void CblSlider::paintTrack(QPainter& painter) const {
  auto bar = [&](double from, double to, double width, const QBrush& brush) {
    painter.setBrush(brush);
    painter.drawRoundedRect(QRectF(std::min(from, to), -width / 2, std::abs(to - from), width), width / 2,
                            width / 2);
  };
  double start = 1, end = oriented(size()).width() - 1;
  if (hasInnerNeutral()) painter.fillRect(QRectF(placeOf(neutral_) - 0.5, -5, 1, 10), palette().dark());
  if (!ramp_.empty()) return bar(start, end, 6, evenGradient(ramp_, start, end));
  bar(start, end, 4, palette().base());
  double from = hasInnerNeutral() ? placeOf(neutral_) : neutral_ <= minimum() ? start : end;
  bar(from, placeOf(sliderPosition()), 4, hasFocus() ? palette().highlight() : palette().dark());
}

void CblSlider::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  if (orientation() == Qt::Horizontal) {
    painter.translate(0, height() / 2);
  } else {
    painter.translate(width() / 2, height());
    painter.rotate(-90);
  }
  if (!isEnabled()) painter.setOpacity(disabledOpacity);
  paintTrack(painter);

  painter.setOpacity(1);
  bool isNear = isEnabled() && (underMouse() || isSliderDown());
  painter.setPen(QPen(hasFocus() ? palette().highlight() : palette().window(), 1.5));
  painter.setBrush(!isEnabled() ? palette().mid() : isNear ? palette().brightText() : palette().text());
  double radius = handleRadius + (isNear ? 0.5 : 0);
  painter.drawEllipse(QPointF(placeOf(sliderPosition()), 0), radius, radius);
}
