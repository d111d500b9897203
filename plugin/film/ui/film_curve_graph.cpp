#include "film/ui/film_curve_graph.h"

#include <QMouseEvent>
#include <cmath>

#include "tonal/ui/graphs/graph_look.h"
#include "widgets/input/held_keys.h"
#include "widgets/look/artwork.h"

namespace {

enum Pointer { zoomInPointer = 450, zoomOutPointer = 451, zoomEndPointer = 452 };

constexpr int largestZoom = 8, tableSteps = 2048, drawnSteps = 256;
constexpr double topLevel = 255, tableTop = 65535;
constexpr double reach = 6;  ///< points

}  // namespace

FilmCurveGraph::FilmCurveGraph() : CurveGraph({250, 190}) {
  connect(this, &CurveGraph::handlePressed, this, [this](int handle) {
    atPress_ = content_.set;
    dragged_ = handle + 1;
  });
  connect(this, &CurveGraph::handleDragged, this, &FilmCurveGraph::dragPoint);
  connect(this, &CurveGraph::handleReleased, this, [this] { dragged_ = 0; });
  connect(this, &CurveGraph::dragCancelled, this, [this] {
    dragged_ = 0;
    emit curvesEdited(atPress_);
  });
}

void FilmCurveGraph::setContent(Content content) {
  content_ = std::move(content);
  for (int channel = 0; channel < std::ssize(tables_); ++channel) {
    tables_[channel].resize(tableSteps + 1);
    buildFilmCurve(content_.set, content_.exposure, tables_[channel], {0, tableSteps, 0, tableTop}, channel,
                   filmDisplayGamma);
  }
  draw();
}

QPointF FilmCurveGraph::toGraph(DoublePoint place) const {
  return QPointF(place.x - origin_.x, place.y - origin_.y) * zoom_ * topLevel;
}

DoublePoint FilmCurveGraph::fromGraph(QPointF levels) const {
  return {origin_.x + levels.x() / topLevel / zoom_, origin_.y + levels.y() / topLevel / zoom_};
}

DoublePoint FilmCurveGraph::placeAt(QPointF position) const {
  const QPointF corner = toWidget({0, 0}), level = toWidget({1, 1}) - corner, way = position - corner;
  return fromGraph({way.x() / level.x(), way.y() / level.y()});
}

double FilmCurveGraph::heightAt(int channel, double input) const {
  return tables_[channel][std::lround(std::clamp(input, 0.0, 1.0) * tableSteps)] / tableTop;
}

std::optional<int> FilmCurveGraph::pointAt(QPointF position) const {
  for (int handle = 0; handle < std::ssize(handles()); ++handle)
    if (QLineF(position, toWidget(handles()[handle].place)).length() <= reach) return handle + 1;
  return {};
}

bool FilmCurveGraph::isOnCurve(QPointF position) const {
  const double input = placeAt(position).x;
  return content_.isEditable && input > 0 && input < 1 &&
         std::abs(toWidget(toGraph({input, heightAt(content_.channel, input)})).y() - position.y()) <= reach;
}

void FilmCurveGraph::draw() {
  std::vector<Curve> lines;
  std::vector<Mark> marks;
  for (int turn = 1; turn <= 4; ++turn) {
    const int channel = (content_.channel + turn) % 4;
    Curve& line = lines.emplace_back(
        Curve{{}, graphChannelColor(channel, true, palette()), channel != content_.channel});
    for (int step = 0; step <= drawnSteps; ++step) {
      const double input = fromGraph({topLevel * step / drawnSteps, 0}).x;
      line.outputs.push_back(toGraph({input, heightAt(channel, input)}).y());
    }
    if (channel == 0 || !content_.reference) continue;
    const double height = std::pow((*content_.reference)[channel - 1], 1 / filmDisplayGamma);
    const auto above =
        std::ranges::find_if(tables_[channel], [=](double level) { return level >= height * tableTop; });
    marks.push_back({toGraph({double(above - tables_[channel].begin()) / tableSteps, height}), line.color});
  }
  std::vector<Handle> points;
  if (content_.isEditable && hasFullScale(curve())) {
    for (int index = 1; index + 1 < std::ssize(curve()); ++index)
      points.push_back({toGraph(displayedPoint(curve(), index, content_.channel))});
  }
  setCurves(std::move(lines));
  setMarks(std::move(marks));
  setHandles(std::move(points));
}

void FilmCurveGraph::showView(DoublePoint origin) {
  const double last = 1 - 1.0 / zoom_;
  origin_ = {std::clamp(origin.x, 0.0, last), std::clamp(origin.y, 0.0, last)};
  draw();
}

void FilmCurveGraph::zoomCurveView(bool zoomsOut, QPointF position) {
  const DoublePoint held = placeAt(position);
  zoom_ = std::clamp(zoomsOut ? zoom_ / 2 : zoom_ * 2, 1, largestZoom);
  const DoublePoint now = placeAt(position);
  showView({origin_.x + held.x - now.x, origin_.y + held.y - now.y});
}

bool FilmCurveGraph::insertPointAt(QPointF position) {
  if (!hasFullScale(curve())) return false;
  const double input = placeAt(position).x;
  const auto point = [this](int index) { return displayedPoint(curve(), index, content_.channel); };
  int segment = 0;
  while (segment + 2 < std::ssize(curve()) && point(segment + 1).x <= input) ++segment;
  const DoublePoint from = point(segment), to = point(segment + 1);
  const auto part = [](double value, double low, double high) {
    return high != low ? std::clamp((value - low) / (high - low), 0.0, 1.0) : 0;
  };
  FilmCurveSet set = content_.set;
  if (!insertPointInAllCurves(
          set, segment, {part(input, from.x, to.x), part(heightAt(content_.channel, input), from.y, to.y)}))
    return false;
  emit editStarted();
  emit curvesEdited(set);
  return true;
}

void FilmCurveGraph::deletePoint(int index) {
  FilmCurveSet set = content_.set;
  deletePointInAllCurves(set, index);
  emit editStarted();
  emit curvesEdited(set);
}

void FilmCurveGraph::dragPoint(QPointF levels, Qt::KeyboardModifiers modifiers) {
  FilmCurveSet set = atPress_;
  FilmCurve& changed = set[selectCurveForExposure(set, content_.exposure)];
  changed = dragCurvePoint(changed, dragged_, content_.channel, fromGraph(levels),
                           !(modifiers & Qt::ControlModifier));
  emit curvesDragged(set);
}

void FilmCurveGraph::mousePressEvent(QMouseEvent* event) {
  const QPointF position = event->position();
  const Qt::KeyboardModifiers modifiers = withAltSubstitute(event->modifiers());
  const bool isRight = event->button() == Qt::RightButton, isShift = modifiers & Qt::ShiftModifier;
  const bool isOther = isRight || (modifiers & Qt::AltModifier);
  if (dragged_ != 0) return;
  const std::optional<int> point = pointAt(position);
  if (point && isOther && (isRight || isShift)) return deletePoint(*point);
  if (!point && isOther && isOnCurve(position)) {
    if (insertPointAt(position)) CurveGraph::mousePressEvent(event);
    return;
  }
  CurveGraph::mousePressEvent(event);
  event->accept();
  if (dragged_ != 0) return emit editStarted();
  if (isShift && zoom_ > 1) {
    panned_ = placeAt(position);
  } else {
    zoomCurveView(isOther, position);
  }
}

void FilmCurveGraph::mouseMoveEvent(QMouseEvent* event) {
  if (panned_) {
    const DoublePoint now = placeAt(event->position());
    return showView({origin_.x + panned_->x - now.x, origin_.y + panned_->y - now.y});
  }
  CurveGraph::mouseMoveEvent(event);
  if (cursor().shape() == Qt::SizeAllCursor) return;  // on a point
  const Qt::KeyboardModifiers modifiers = withAltSubstitute(event->modifiers());
  const bool isAlt = modifiers & Qt::AltModifier;
  if (isAlt && isOnCurve(event->position())) return setCursor(Qt::CrossCursor);
  if ((modifiers & Qt::ShiftModifier) && zoom_ > 1) return setCursor(Qt::OpenHandCursor);
  const bool isAtEnd = zoom_ == (isAlt ? 1 : largestZoom);
  setCursor(artworkCursor(isAtEnd ? zoomEndPointer : isAlt ? zoomOutPointer : zoomInPointer));
}

void FilmCurveGraph::mouseReleaseEvent(QMouseEvent* event) {
  panned_.reset();
  CurveGraph::mouseReleaseEvent(event);
}
