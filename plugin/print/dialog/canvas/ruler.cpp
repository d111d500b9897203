#include "print/dialog/canvas/ruler.h"

#include <QPainter>
#include <cmath>

#include "widgets/look/look.h"

namespace {

/// The marks of a ruler, counted in tenths of its unit.
struct RulerMarks {
  int shortStep, labelStep;
};

RulerMarks rulerMarks(EblMeasureUnit unit, double pointsOfTenth) {
  constexpr int whole = 10;
  if (unit == EblMeasureUnit::inch) return {pointsOfTenth < 2 ? whole : 1, pointsOfTenth < 2.5 ? 20 : 10};
  return {pointsOfTenth < 1 ? whole : 2, pointsOfTenth < 1 ? 100 : 50};
}

}  // namespace

CblRuler::CblRuler(Qt::Orientation orientation, QWidget* owner) : QWidget(owner), orientation_(orientation) {
  QFont small = font();
  small.setPixelSize(10);
  setFont(small);
}

void CblRuler::setView(double start, double scale, EblMeasureUnit unit) {
  if (std::tie(start, scale, unit) == std::tie(start_, scale_, unit_)) return;
  std::tie(start_, scale_, unit_) = std::tie(start, scale, unit);
  update();
}

void CblRuler::setMarker(std::optional<double> millimeters) {
  updateMarker();
  marker_ = millimeters;
  updateMarker();
}

int CblRuler::pointOf(double millimeters) const {
  return int(std::floor((millimeters - start_) * scale_));
}

void CblRuler::updateMarker() {
  if (!marker_) return;
  const int at = pointOf(*marker_) - 1;
  update(orientation_ == Qt::Horizontal ? QRect(at, 0, 3, thickness) : QRect(0, at, thickness, 3));
}

void CblRuler::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), palette().window());
  const bool isHorizontal = orientation_ == Qt::Horizontal;
  const auto drawMark = [&](int at, int length, const QColor& color) {
    painter.fillRect(
        isHorizontal ? QRect(at, thickness - length, 1, length) : QRect(thickness - length, at, length, 1),
        color);
  };
  const double tenth = millimetersPer(unit_) / 10;
  const auto [step, labelStep] = rulerMarks(unit_, tenth * scale_);
  painter.setPen(quietTextColor);
  constexpr int labelRoom = 50;
  const int end = (isHorizontal ? width() : height()) + labelRoom;
  for (int count = std::max(int(start_ / tenth) / step * step, 0); pointOf(count * tenth) < end;
       count += step) {
    const int at = pointOf(count * tenth);
    const bool hasLabel = count % labelStep == 0;
    drawMark(at, hasLabel ? thickness - 4 : count % 10 == 0 ? 6 : 3, quietTextColor);
    if (!hasLabel) continue;
    const QRect box = isHorizontal ? QRect(at - labelRoom - 2, 0, labelRoom, 12) : QRect(0, at - 13, 13, 12);
    painter.drawText(box, Qt::AlignRight | Qt::AlignVCenter | Qt::TextDontClip, QString::number(count / 10));
  }
  if (marker_) drawMark(pointOf(*marker_), thickness, palette().highlight().color().lighter());
}
