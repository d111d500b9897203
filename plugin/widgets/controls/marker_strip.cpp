/*
 * Places markers on a ramp from black to white and lets the user move them by mouse or arrow keys.
 * `placeOf` and `valueAt` convert between values and horizontal places, and user moves go through
 * `moveCurrent`, which keeps order and gap and shifts carried neighbours. A press copies the
 * markers to `atPress_`; while that copy exists, mouse moves drag the current marker, and the
 * release clears it.
 */
#include "widgets/controls/marker_strip.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "widgets/look/look.h"

static constexpr int rampHeight = 8;
static constexpr int markerHeight = 12;

CblMarkerStrip::CblMarkerStrip(int minimum, int maximum, const std::vector<QColor>& markers)
    : minimum_(minimum), maximum_(maximum) {
  // `count()` grows with each marker added and so serves as its index: three markers over 0 to 255
  // get 0, 127 and 255. A single marker would divide by zero without the lower bound of 1.
  int steps = std::max(1, static_cast<int>(markers.size()) - 1);
  for (const QColor& color : markers)
    markers_.push_back({minimum + (maximum - minimum) * count() / steps, color});
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  setFocusPolicy(Qt::ClickFocus);  // The Tab key goes from number to number.
  // Without tracking, moves would arrive only while a button is held, and the highlight couldn't
  // follow the pointer.
  setMouseTracking(true);
}

// Clamps to the range but not to the neighbours, so the caller must keep the order that
// `nearestMarker` and `limit` rely on. It doesn't emit `edited`.
void CblMarkerStrip::setValue(int marker, int value) {
  markers_.at(marker).value = std::clamp(value, minimum_, maximum_);
  update();
}

void CblMarkerStrip::setReversed(bool isReversed) {
  isReversed_ = isReversed;
  update();
}

QSize CblMarkerStrip::sizeHint() const {
  return {160, rampHeight + markerHeight + 2};
}

double CblMarkerStrip::placeOf(int value) const {
  int steps = isReversed_ ? maximum_ - value : value - minimum_;
  return endRoom + (width() - 2.0 * endRoom) * steps / std::max(1, maximum_ - minimum_);
}

int CblMarkerStrip::valueAt(double place) const {
  // Reverses `placeOf`. A pointer beyond the ramp gives a value outside the range, which
  // `moveCurrent` clamps.
  int steps = qRound((place - endRoom) / (width() - 2 * endRoom) * (maximum_ - minimum_));
  return isReversed_ ? maximum_ - steps : minimum_ + steps;
}

/// Of markers that lie on one another, this gives the one that can move towards the pointer.
int CblMarkerStrip::nearestMarker(double place) const {
  int nearest = 0;
  for (int marker = 1; marker < count(); ++marker) {
    // The pointer is compared with the middle between neighbours. For markers at 10, 50 and 50,
    // the middles are 30 and 50: a pointer at 45 picks marker 1, one at 60 picks marker 2.
    double between = (placeOf(value(marker - 1)) + placeOf(value(marker))) / 2;
    if (isReversed_ ? place < between : place > between) nearest = marker;
  }
  return nearest;
}

int CblMarkerStrip::limit(int direction) const {
  // Carried markers give way, so each one passed only adds a gap. With 0, 100 and 255, the middle
  // one carried and a gap of 1, marker 0 can go up to 253.
  int room = gap_;
  for (int marker = current_ + direction; marker >= 0 && marker < count();
       marker += direction, room += gap_) {
    if (!markers_[marker].isCarried) return value(marker) - direction * room;
  }
  return direction < 0 ? minimum_ : maximum_;
}

void CblMarkerStrip::moveCurrent(int wanted, const std::vector<Marker>& before) {
  // The limits can cross when neighbours stand closer than two gaps, and std::clamp needs ordered
  // bounds; here the lower limit wins instead.
  wanted = std::clamp(std::max(limit(-1), std::min(wanted, limit(1))), minimum_, maximum_);
  if (wanted == value(current_)) return;
  markers_[current_].value = wanted;
  for (int marker : {current_ - 1, current_ + 1}) {
    if (marker < 1 || marker + 1 >= count() || !markers_[marker].isCarried) continue;
    // With 0, 100 and 200 before, the share is 0.5, so moving the last marker to 100 puts the
    // carried one at 50. Taking shares from the state at the press keeps rounding from adding up
    // over a drag.
    double share = double(before[marker].value - before[marker - 1].value) /
                   std::max(1, before[marker + 1].value - before[marker - 1].value);
    int low = value(marker - 1), high = value(marker + 1);
    markers_[marker].value = std::max(low + gap_, std::min(low + qRound(share * (high - low)), high - gap_));
  }
  update();
  emit edited();
}

void CblMarkerStrip::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || markers_.empty()) return event->ignore();
  double place = event->position().x();
  hovered_ = current_ = nearestMarker(place);
  atPress_ = markers_;
  // Keeps the distance to the pointer, so that a marker gripped off its centre doesn't jump.
  // Beyond 8 pixels the grip is dropped and the marker comes to the pointer.
  grip_ = placeOf(value(current_)) - place;
  if (std::abs(grip_) > endRoom + 2) grip_ = 0;
  moveCurrent(valueAt(place + grip_), atPress_);
  update();
}

void CblMarkerStrip::mouseMoveEvent(QMouseEvent* event) {
  if (!atPress_.empty()) return moveCurrent(valueAt(event->position().x() + grip_), atPress_);
  hovered_ = nearestMarker(event->position().x());
  update();
}

void CblMarkerStrip::mouseReleaseEvent(QMouseEvent*) {
  // The copy is emptied before the signal, so `isDragged` is already false for those who receive
  // it.
  if (!std::exchange(atPress_, {}).empty()) emit released();
}

void CblMarkerStrip::leaveEvent(QEvent*) {
  hovered_ = -1;
  update();
}

void CblMarkerStrip::keyPressEvent(QKeyEvent* event) {
  int step = event->key() == Qt::Key_Right ? 1 : event->key() == Qt::Key_Left ? -1 : 0;
  if (markers_.empty() || (step == 0 && event->key() != Qt::Key_Space)) return event->ignore();
  // Reversing the step makes the marker go the way the arrow points. The copy is needed because
  // `moveCurrent` changes `markers_` while it reads the earlier values.
  if (step != 0) return moveCurrent(value(current_) + (isReversed_ ? -step : step), std::vector(markers_));
  current_ = (current_ + 1) % count();
  update();
}

void CblMarkerStrip::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (!isEnabled()) painter.setOpacity(disabledOpacity);
  QRectF strip(endRoom, 0, width() - 2 * endRoom, rampHeight);
  painter.fillRect(strip, evenGradient({Qt::black, Qt::white}, placeOf(minimum_), placeOf(maximum_)));
  for (int marker = 0; marker < count(); ++marker) {
    bool isActive = marker == hovered_ || (marker == current_ && hasFocus());
    painter.setPen(QPen(isActive ? palette().link() : palette().dark(), isActive ? 1.5 : 1, Qt::SolidLine,
                        Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(markers_[marker].color);
    // One less than the room at the ends, which leaves space for the outline of a marker at the
    // very edge.
    constexpr double half = endRoom - 1;
    QPolygonF shape({{0, 0}, {half, 6}, {half, markerHeight - 0.5}, {-half, markerHeight - 0.5}, {-half, 6}});
    painter.drawPolygon(shape.translated(placeOf(value(marker)), rampHeight));
  }
}
