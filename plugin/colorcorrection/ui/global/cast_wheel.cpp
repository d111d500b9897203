/*
 * Shows three slider positions as a handle on a colour disc and turns the mouse into new
 * positions. A press on the disc starts a drag that sets the cast under the pointer; a press
 * beside it steps towards that side's hue, at once and then by timer until the release. Both ways
 * end in moveTo, which reports real changes only. Hue and saturation are worked out from pointer_,
 * so press and move store the pointer before they ask for either.
 */
#include "colorcorrection/ui/global/cast_wheel.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

#include "colorcorrection/global_correction.h"
#include "colorcorrection/ui/wheel/color_painting.h"

namespace {

/// Points around the disc, for stepping.
constexpr double rim = 14;
/// Milliseconds; the first is longer, so that a click is one step.
constexpr int firstRepeat = 250, furtherRepeats = 35;

/// Hues go round clockwise.
QPointF towards(double hue, double distance) {
  // fromPolar counts degrees counterclockwise from the right, hence the minus: hue 0 lies to the
  // right, 0.25 straight down.
  return QLineF::fromPolar(distance, -360 * hue).p2();
}

}  // namespace

CastWheel::CastWheel() {
  // Without tracking, moves would arrive only while a button is held, and neither cursor nor
  // highlight would follow the pointer.
  setMouseTracking(true);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void CastWheel::setPositions(const std::array<int, 3>& positions) {
  positions_ = positions;
  update();
}

QRectF CastWheel::disc() const {
  const double radius = std::min(width(), height()) / 2.0 - rim;
  return {QRectF(rect()).center() - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius)};
}

double CastWheel::pointedHue() const {
  // The inverse of towards: straight down, Qt's angle is 270, which gives 1 - 0.75 = 0.25. Angle 0
  // gives 1, which fmod brings back to 0.
  return std::fmod(1 - QLineF(disc().center(), pointer_).angle() / 360, 1);
}

double CastWheel::pointedSaturation() const {
  return QLineF(disc().center(), pointer_).length() / (disc().width() / 2);
}

void CastWheel::moveTo(const std::array<int, 3>& positions) {
  // setPositions doesn't come through here, so showing new positions from outside emits nothing.
  if (std::exchange(positions_, positions) != positions) emit edited();
}

void CastWheel::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  pointer_ = event->position();
  // Decided once, at the press: a drag that leaves the disc stays a drag and doesn't turn into
  // stepping.
  isDragging_ = pointedSaturation() <= 1;
  if (isDragging_) return mouseMoveEvent(event);
  stepping_.start(firstRepeat, this);
  moveTo(stepTowardsHue(positions_, pointedHue()));
}

void CastWheel::timerEvent(QTimerEvent*) {
  // Replaces the longer first interval. The hue is worked out anew at each tick, so the steps
  // follow a pointer that moves while the button is held.
  stepping_.start(furtherRepeats, this);
  moveTo(stepTowardsHue(positions_, pointedHue()));
}

void CastWheel::mouseMoveEvent(QMouseEvent* event) {
  pointer_ = event->position();
  isHovered_ = true;
  setCursor(isDragging_ || pointedSaturation() <= 1 ? Qt::CrossCursor : Qt::ArrowCursor);
  if (isDragging_) moveTo(positionsOfCast(pointedHue(), pointedSaturation()));
  update();
}

void CastWheel::mouseReleaseEvent(QMouseEvent*) {
  isDragging_ = false;
  stepping_.stop();
  emit released();
}

void CastWheel::leaveEvent(QEvent*) {
  isHovered_ = false;
  update();
}

void CastWheel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  const QPointF centre = disc().center();
  const double radius = disc().width() / 2;
  const bool isOnDisc = isDragging_ || pointedSaturation() <= 1;
  paintHueDisc(painter, disc());

  for (int sixth = 0; sixth < 6; ++sixth) {
    const double hue = sixth / 6.0, spread = 0.8 / radius;
    // The nearest sixth wins: hue 0.95 gives 5.7, rounded 6, and % 6 makes that 0, the triangle on
    // the right.
    const bool isPointedAt = isHovered_ && !isOnDisc && std::lround(pointedHue() * 6) % 6 == sixth;
    painter.setBrush(isPointedAt ? palette().text().color() : hueSwatch(60 * sixth));
    painter.drawPolygon(
        QPolygonF({centre + towards(hue, radius + rim - 2), centre + towards(hue - spread, radius + 4),
                   centre + towards(hue + spread, radius + 4)}));
  }
  painter.setPen(QPen(QColor(0, 0, 0, 90), 1));
  painter.drawLine(centre - QPointF(8, 0), centre + QPointF(8, 0));
  painter.drawLine(centre - QPointF(0, 8), centre + QPointF(0, 8));
  const HslColor cast = castOfPositions(positions_);
  paintColorHandle(painter, centre + towards(cast.hue, cast.saturation * radius), isHovered_ && isOnDisc);
}
