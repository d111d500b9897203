/*
 * Turns mouse and key input into signed steps and paints the ramp they act on. A press or key
 * stores the step and emits edited(), and a timer emits it again while the mouse button is held.
 * The half under the pointer, kept in hovered_, both lights an arrow and decides whether a repeat
 * counts. Listeners read step() when the signal comes.
 */
#include "colorcorrection/ui/wheel/step_bar.h"

#include <QKeyEvent>
#include <QPainter>

#include "colorcorrection/ui/wheel/color_painting.h"
#include "widgets/look/look.h"

namespace {

/// Milliseconds; the first is longer, so that a click is one step.
constexpr int firstStepRepeat = 250, furtherStepRepeats = 70;
constexpr int largeStep = 10;

}  // namespace

StepBar::StepBar(SectorChange change, int hue) : change_(change), hue_(hue) {
  // Without tracking, moves would arrive only while a button is held, and the arrows could not
  // light up under a passing pointer.
  setMouseTracking(true);
  setFocusPolicy(Qt::StrongFocus);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
}

void StepBar::setHue(int hue) {
  if (std::exchange(hue_, hue) != hue) update();
}

void StepBar::setMarked(bool isMarked) {
  isMarked_ = isMarked;
  update();
}

int StepBar::halfAt(QPointF place) const {
  if (!QRectF(rect()).contains(place)) return 0;
  return place.y() > height() / 2.0 ? 1 : -1;
}

void StepBar::beginStep(int half, Qt::KeyboardModifiers modifiers) {
  // Set before the signal, so that step() is right inside the listener. Repeats use the same
  // value, so the state of Shift at the press holds until release.
  step_ = modifiers & Qt::ShiftModifier ? half * largeStep : half;
  emit edited();
}

void StepBar::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  hovered_ = halfAt(event->position());
  repeat_.start(firstStepRepeat, this);
  beginStep(hovered_, event->modifiers());
}

void StepBar::timerEvent(QTimerEvent*) {
  repeat_.start(furtherStepRepeats, this);
  // The signs agree only over the half that was pressed: a step of -10 with hovered_ at -1 gives
  // 10 and emits, with 1 or 0 it pauses. The timer runs on, so coming back resumes the steps.
  if (hovered_ * step_ > 0) emit edited();
}

void StepBar::mouseMoveEvent(QMouseEvent* event) {
  hovered_ = halfAt(event->position());
  update();
}

void StepBar::mouseReleaseEvent(QMouseEvent*) {
  repeat_.stop();
  emit released();
}

void StepBar::leaveEvent(QEvent*) {
  hovered_ = 0;
  update();
}

void StepBar::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Up && event->key() != Qt::Key_Down) return event->ignore();
  beginStep(event->key() == Qt::Key_Up ? -1 : 1, event->modifiers());
}

std::vector<QColor> StepBar::ramp() const {
  const double hue = hue_ / 360.0;
  if (change_ == SectorChange::hue) return {hueSwatch(hue_ - 40), hueSwatch(hue_), hueSwatch(hue_ + 40)};
  if (change_ == SectorChange::saturation) return {toQColor({hue, 1, 0.52}), toQColor({hue, 0.05, 0.52})};
  return {toQColor({hue, 0.72, 0.88}), hueSwatch(hue_), toQColor({hue, 0.72, 0.14})};
}

void StepBar::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  const QRectF bar = QRectF(rect()).adjusted(3, 3, -3, -3);
  QLinearGradient gradient = evenGradient(ramp(), 0, 1);
  gradient.setStart(bar.topLeft());
  gradient.setFinalStop(bar.bottomLeft());
  painter.setPen(Qt::NoPen);
  painter.setBrush(gradient);
  painter.drawRoundedRect(bar, cornerRadius, cornerRadius);

  painter.setBrush(Qt::NoBrush);
  painter.setPen(QPen(palette().window(), 1.5));
  painter.drawLine(QPointF(bar.left(), bar.center().y()), QPointF(bar.right(), bar.center().y()));
  if (isMarked_) {
    painter.setPen(QPen(palette().highlight(), 2));
    painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), cornerRadius + 2, cornerRadius + 2);
  }
  for (const int half : {-1, 1}) {
    // For the upper half the base lies 7 below the tip, so the arrow points up; the lower one
    // mirrors it.
    const QPointF tip(bar.center().x(), bar.center().y() + half * (bar.height() / 4 + 3));
    painter.setPen(QPen(QColor(0, 0, 0, 150), 1));
    painter.setBrush(QColor(255, 255, 255, half == hovered_ ? 255 : 150));
    painter.drawPolygon(QPolygonF({tip, tip - QPointF(5, half * 7), tip - QPointF(-5, half * 7)}));
  }
}
