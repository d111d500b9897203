/*
 * Turns mouse drags into the six values of a sector and paints these as vectors. A press asks
 * gripAt() what lies under the pointer and keeps a Drag with the values of that moment; a move has
 * draggedValues() work out new values from these and emits edited() on a change; the release ends
 * the drag with released(). Sizes follow the widget's shorter side. Up to full scale, handle() and
 * amountAt() undo each other, so a dragged handle keeps up with the pointer along its axis.
 */
#include "colorcorrection/ui/selective/sector_wheel.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

#include "colorcorrection/ui/wheel/color_painting.h"

namespace {

/// Shares of the wheel's side.
constexpr double ringShare = 58.0 / 128, knobShare = 5.0 / 128;
/// Points.
constexpr double handleReach = 7;
/// A drag that strays further than this many degrees from its axis no longer counts.
constexpr double widestAngle = 60;

// Polar angles run counter-clockwise from the right although y grows downwards on the screen;
// fromPolar() already allows for that.
QPointF direction(int channel) {
  return QLineF::fromPolar(1, channelHues[channel]).p2();
}

double lengthOf(QPointF way) {
  return std::hypot(way.x(), way.y());
}

}  // namespace

SectorWheel::SectorWheel() {
  setMouseTracking(true);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void SectorWheel::setValues(const SectorValues& values, const View& view) {
  values_ = values;
  view_ = view;
  update();
}

double SectorWheel::radius() const {
  return ringShare * std::min(width(), height());
}

double SectorWheel::knobRadius() const {
  return knobShare * std::min(width(), height());
}

QPointF SectorWheel::knob(int channel) const {
  return centre() + radius() * direction(channel);
}

QPointF SectorWheel::handle(int channel, int value) const {
  // A side of 256 gives a radius of 116, knobs of 10 and a full length of 86. At a full scale of
  // 50, the value 25 ends 10 + 43 = 53 points from the centre, and -25 just as far from the knob.
  // Values beyond full scale end where full scale does.
  const double length =
      knobRadius() + fullLength() * std::min(std::abs(value), view_.fullScale) / view_.fullScale;
  return value < 0 ? knob(channel) - length * direction(channel) : centre() + length * direction(channel);
}

/// The nearest handle comes before the knobs, which it may touch.
std::optional<SectorWheel::Grip> SectorWheel::gripAt(QPointF place) const {
  std::optional<Grip> nearest;
  double distance = handleReach;
  for (int channel = 0; channel < 6; ++channel) {
    const double toHandle = lengthOf(place - handle(channel, values_[channel]));
    // A value of 0 has no handle to take; its place at the edge of the centre would get in the way
    // of the centre grip.
    if (values_[channel] == 0 || toHandle > distance) continue;
    distance = toHandle;
    nearest = {Grip::Kind::handle, channel};
  }
  if (nearest) return nearest;
  const auto isOn = [&](QPointF middle) { return lengthOf(place - middle) <= knobRadius() + 3; };
  for (int channel = 0; channel < 6; ++channel) {
    if (isOn(knob(channel))) return Grip{Grip::Kind::knob, channel};
  }
  if (isOn(centre())) return Grip{Grip::Kind::centre};
  return {};
}

int SectorWheel::amountAt(QPointF way) const {
  const double excess = std::max(lengthOf(way) - knobRadius(), 0.0);
  // Capped by what a sector can hold, not by full scale, so a longer drag goes on raising the
  // value.
  return std::min(int(std::lround(view_.fullScale * excess / fullLength())), largestSectorValue);
}

SectorValues SectorWheel::draggedValues(QPointF place) const {
  // Each move starts from the values at the press, so whatever an earlier move of the same drag
  // set is gone.
  SectorValues values = drag_->before;
  int channel = drag_->grip.channel, value = 0;
  if (drag_->grip.kind == Grip::Kind::centre) {
    value = amountAt(place - centre());
    if (value == 0) return values;
    channel = SectorGrid{6}.sectorOfHue(int(QLineF(centre(), place).angle()));
  } else {
    const int sign = drag_->grip.kind == Grip::Kind::knob || values[channel] < 0 ? -1 : 1;
    const QLineF way(sign < 0 ? knob(channel) : centre(), place);
    // A vector from a knob points to the centre, so its axis is turned by 180 degrees: at hue 120,
    // a way of 300 degrees strays by 0. remainder() brings the difference into -180 to 180.
    const double stray = std::remainder(way.angle() - channelHues[channel] - (sign < 0 ? 180 : 0), 360);
    if (std::abs(stray) <= widestAngle) {
      value = sign * amountAt(way.p2() - way.p1());
    } else if (way.length() - knobRadius() >= radius()) {
      // This far off the axis the drag has no effect; nearer to its start the value stays 0.
      return values;
    }
  }
  if (drag_->isLinked) values.fill(std::int16_t(value));
  values[channel] = std::int16_t(value);
  return values;
}

void SectorWheel::mousePressEvent(QMouseEvent* event) {
  hovered_ = gripAt(event->position());
  if (event->button() != Qt::LeftButton || !hovered_) return event->ignore();
  // Whether the channels are linked is settled at the press: linksChannels and Ctrl together
  // cancel out.
  drag_ = {*hovered_, values_, view_.linksChannels != event->modifiers().testFlag(Qt::ControlModifier)};
}

void SectorWheel::mouseMoveEvent(QMouseEvent* event) {
  update();
  if (!drag_) {
    hovered_ = gripAt(event->position());
    return setCursor(hovered_ ? Qt::PointingHandCursor : Qt::ArrowCursor);
  }
  const SectorValues dragged = draggedValues(event->position());
  if (std::exchange(values_, dragged) != dragged) emit edited();
}

void SectorWheel::mouseReleaseEvent(QMouseEvent*) {
  if (std::exchange(drag_, {})) emit released();
}

void SectorWheel::leaveEvent(QEvent*) {
  hovered_.reset();
  update();
}

void SectorWheel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  QRadialGradient tint(centre(), radius());
  tint.setColorAt(0, toQColor({view_.hue / 360.0, 0.3, 0.26}));
  tint.setColorAt(1, palette().base().color());
  painter.setPen(QPen(palette().mid(), 1));
  painter.setBrush(tint);
  painter.drawEllipse(centre(), radius(), radius());
  for (int channel = 0; channel < 6; ++channel) painter.drawLine(centre(), knob(channel));

  const auto paintKnob = [&](QPointF middle, int hue, const Grip& grip) {
    painter.setPen(grip == hovered_ ? QPen(palette().text(), 1.6) : QPen(palette().window(), 1));
    painter.setBrush(hueSwatch(hue));
    painter.drawEllipse(middle, knobRadius(), knobRadius());
  };
  paintKnob(centre(), view_.hue, {Grip::Kind::centre});
  for (int channel = 0; channel < 6; ++channel) {
    paintKnob(knob(channel), channelHues[channel], {Grip::Kind::knob, channel});
  }
  for (int channel = 0; channel < 6; ++channel) paintVector(painter, channel);
}

void SectorWheel::paintVector(QPainter& painter, int channel) const {
  const int value = values_[channel];
  if (value == 0) return;
  const QPointF step = knobRadius() * direction(channel), end = handle(channel, value);
  // handle() stops at full scale, so the dots tell that the value is larger.
  painter.setPen(QPen(palette().text(), 2, std::abs(value) > view_.fullScale ? Qt::DotLine : Qt::SolidLine));
  painter.drawLine(value < 0 ? knob(channel) - step : centre() + step, end);
  const double size = hovered_ == Grip{Grip::Kind::handle, channel} ? 5 : 3.5;
  painter.setPen(QPen(palette().base(), 1));
  painter.setBrush(palette().text());
  painter.drawEllipse(end, size, size);
}
