/*
 * Lets a colour be chosen in a field of hue and saturation and on an upright bar of lightness.
 * Mouse and keys end in trackFieldPoint() or trackBarPoint(), which turn a place into parts of
 * color_ and emit edited(); fieldMarker() and barMarker() go the other way, for the handles and
 * the key steps. A press holds on to its area until the release, which emits released(). The
 * gradients use the same conversions as the pointer, so they agree with what a click picks.
 */
#include "colorcorrection/ui/wheel/color_wheel.h"

#include <QKeyEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "colorcorrection/ui/wheel/color_painting.h"
#include "widgets/look/look.h"

namespace {

/// Points; the margin is room for the handles.
constexpr double margin = 5, barWidth = 12, gap = 8;
constexpr int gradientSteps = 48;

}  // namespace

CblColorWheel::CblColorWheel(double exponent) : exponent_(exponent) {
  setMouseTracking(true);
  setFocusPolicy(Qt::StrongFocus);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

WheelColor& CblColorWheel::change() {
  // May come before the caller writes the colour, as update() only schedules the painting.
  update();
  return color_;
}

QRectF CblColorWheel::fieldRect() const {
  // At a width of 240 the field runs from 5 to 215 and the bar from 223 to 235; areaAt() parts
  // them at 219.
  return QRectF(rect()).adjusted(margin, margin, -margin - barWidth - gap, -margin);
}

QRectF CblColorWheel::barRect() const {
  return {width() - margin - barWidth, margin, barWidth, height() - 2 * margin};
}

CblColorWheel::Area CblColorWheel::areaAt(QPointF place) const {
  return place.x() < barRect().left() - gap / 2 ? Area::field : Area::bar;
}

QPointF CblColorWheel::fieldMarker() const {
  const QRectF field = fieldRect();
  const HslColor color = color_.hsl();
  return {field.left() + color_.hueToFieldX(color.hue) * field.width(),
          field.bottom() - color.saturation * field.height()};
}

double CblColorWheel::barMarker() const {
  // The reverse of lightnessAt(): with an exponent of 2, a lightness of 0.25 is shown as 0.5, and
  // 0.5 gives 0.25 again.
  const double shown = std::pow(color_.hsl().lightness, 1 / exponent_);
  return barRect().bottom() - color_.lightnessToBar(shown) * barRect().height();
}

double CblColorWheel::lightnessAt(double position) const {
  const double shown = color_.barToLightness(std::clamp(position, 0.0, 1.0));
  return std::pow(shown, exponent_);
}

void CblColorWheel::trackFieldPoint(QPointF place) {
  const QRectF field = fieldRect();
  // On the very edge the view would move away under the pointer.
  const double x = std::clamp(place.x(), field.left() + 0.5, field.right() - 0.5);
  change().setHsl(color_.fieldXToHue((x - field.left()) / field.width()),
                  (field.bottom() - place.y()) / field.height(), {});
  emit edited();
}

void CblColorWheel::trackBarPoint(double y) {
  change().setHsl({}, {}, lightnessAt((barRect().bottom() - y) / barRect().height()));
  emit edited();
}

void CblColorWheel::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return event->ignore();
  held_ = areaAt(event->position());
  // A click without any move must pick a colour too.
  mouseMoveEvent(event);
}

void CblColorWheel::mouseMoveEvent(QMouseEvent* event) {
  // A held area keeps the drag even when the pointer is over the other one.
  hovered_ = held_ == Area::none ? areaAt(event->position()) : held_;
  if (held_ == Area::field) trackFieldPoint(event->position());
  if (held_ == Area::bar) trackBarPoint(event->position().y());
  update();
}

void CblColorWheel::mouseReleaseEvent(QMouseEvent*) {
  if (std::exchange(held_, Area::none) != Area::none) emit released();
}

void CblColorWheel::leaveEvent(QEvent*) {
  hovered_ = Area::none;
  update();
}

void CblColorWheel::keyPressEvent(QKeyEvent* event) {
  const auto step = [&](int less, int more) { return (event->key() == more) - (event->key() == less); };
  const QPointF way(step(Qt::Key_Left, Qt::Key_Right), step(Qt::Key_Up, Qt::Key_Down));
  // Each key press moves the marker by one point. As y grows downwards, Up means more saturation.
  // Keys emit edited() but not released().
  if (!way.isNull()) return trackFieldPoint(fieldMarker() + way);
  if (const int down = step(Qt::Key_PageUp, Qt::Key_PageDown)) return trackBarPoint(barMarker() + down);
  event->ignore();
}

void CblColorWheel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (!isEnabled()) painter.setOpacity(disabledOpacity);
  paintField(painter);
  paintBar(painter);
  paintColorHandle(painter, fieldMarker(), hovered_ == Area::field);
  paintBarHandle(painter, barRect(), barMarker(), hovered_ == Area::bar);
}

void CblColorWheel::paintField(QPainter& painter) const {
  const QRectF field = fieldRect();
  QLinearGradient hues(field.topLeft(), field.topRight()), grey(field.bottomLeft(), field.topLeft());
  for (int i = 0; i <= gradientSteps; ++i) {
    const double position = double(i) / gradientSteps;
    hues.setColorAt(position, toQColor({color_.fieldXToHue(position), 1, 0.5}));
  }
  grey.setColorAt(0, QColor(128, 128, 128));
  grey.setColorAt(1, QColor(128, 128, 128, 0));
  painter.fillRect(field, hues);
  painter.fillRect(field, grey);
}

/// Towards the middle the saturation falls, so that the bar is nowhere more colourful than the colour.
void CblColorWheel::paintBar(QPainter& painter) const {
  const HslColor color = color_.hsl();
  const double headroom = std::min(color.lightness, 1 - color.lightness);
  QLinearGradient ramp(barRect().bottomLeft(), barRect().topLeft());
  for (int i = 0; i <= gradientSteps; ++i) {
    const double position = double(i) / gradientSteps, lightness = lightnessAt(position);
    const double room = color.lightness < 0.5 ? lightness : 1 - lightness;
    // For a lightness of 0.75 and a saturation of 0.8 the headroom is 0.25. At lightness 0.5 the
    // room is 0.5, so the saturation halves to 0.4; at 0.9 the room is only 0.1, and it stays 0.8.
    // The division happens only where room exceeds headroom and so is above 0.
    const double saturation = room > headroom ? color.saturation * headroom / room : color.saturation;
    ramp.setColorAt(position, toQColor({color.hue, saturation, lightness}));
  }
  painter.fillRect(barRect(), ramp);
}
