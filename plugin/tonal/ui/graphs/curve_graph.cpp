#include "tonal/ui/graphs/curve_graph.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

#include "tonal/ui/graphs/graph_look.h"
#include "widgets/input/held_keys.h"

namespace {

constexpr double topLevel = 255;

// In points.
constexpr double handleRadius = 4, hoveredRadius = 5.5, handleReach = 14;
constexpr double rim = 6;  // lets handles stand on the edge
constexpr double rampWidth = 5, rampGap = 3;
constexpr double shortestStroke = 4;  // shorter ones only cost time

}  // namespace

CurveGraph::CurveGraph(QSize size) : GraphWidget(size, Qt::SizeAllCursor) {}

void CurveGraph::setCurves(std::vector<Curve> curves) {
  curves_ = std::move(curves);
  update();
}

void CurveGraph::setHandles(std::vector<Handle> handles) {
  handles_ = std::move(handles);
  if (hovered() >= std::ssize(handles_)) letGo();
  setFocusPolicy(handles_.empty() ? Qt::NoFocus : Qt::ClickFocus);
  update();
}

void CurveGraph::setMarks(std::vector<Mark> marks) {
  marks_ = std::move(marks);
  update();
}

void CurveGraph::setReversed(bool isReversed) {
  if (std::exchange(isReversed_, isReversed) != isReversed) renewBackdrop();
}

QRectF CurveGraph::plot() const {
  return QRectF(rect()).adjusted(rampWidth + rampGap, rim, -rim, -rampWidth - rampGap);
}

QPointF CurveGraph::toWidget(QPointF levels) const {
  const QPointF share = (isReversed_ ? QPointF(topLevel, topLevel) - levels : levels) / topLevel;
  const QRectF area = plot();
  return {area.left() + share.x() * area.width(), area.bottom() - share.y() * area.height()};
}

QPointF CurveGraph::toLevels(QPointF position) const {
  const QRectF area = plot();
  const QPointF levels((position.x() - area.left()) / std::max(area.width(), 1.0) * topLevel,
                       (area.bottom() - position.y()) / std::max(area.height(), 1.0) * topLevel);
  return isReversed_ ? QPointF(topLevel, topLevel) - levels : levels;
}

std::optional<int> CurveGraph::handleAt(QPointF position) const {
  std::optional<int> nearest;
  double least = handleReach;
  for (int index = 0; index < std::ssize(handles_); ++index) {
    const double distance = QLineF(position, toWidget(handles_[index].place)).length();
    if (distance < least) least = distance, nearest = index;
  }
  return nearest;
}

void CurveGraph::pressHandle(int handle, const QMouseEvent& event) {
  grip_ = handles_[handle].place - toLevels(event.position());
  emit handlePressed(handle, withAltSubstitute(event.modifiers()));
}

void CurveGraph::dragHandle(int, const QMouseEvent& event) {
  emit handleDragged(toLevels(event.position()) + grip_, withAltSubstitute(event.modifiers()));
}

void CurveGraph::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Escape || !isDragging()) return event->ignore();
  letGo();
  emit dragCancelled();
}

void CurveGraph::drawForeground(QPainter& painter) const {
  if (isDragging()) drawGuides(painter, toWidget(handles_[*hovered()].place));
  for (const Curve& curve : curves_) drawCurve(painter, curve);
  for (int index = 0; index < std::ssize(handles_); ++index) drawHandle(painter, index);
  for (const Mark& mark : marks_) {
    const QPolygonF diamond({{0, -5}, {4, 0}, {0, 5}, {-4, 0}});
    painter.setPen(QPen(palette().base(), 1));
    painter.setBrush(mark.color);
    painter.drawPolygon(diamond.translated(toWidget(mark.place)));
  }
}

/// Grey ramps tell which end is dark; the diagonal is the curve that changes nothing.
void CurveGraph::drawBackdrop(QPainter& painter) const {
  const QRectF area = plot();
  drawGraphGround(painter, area, 8, 8, palette());
  const QPointF black = toWidget({0, 0}), white = toWidget({topLevel, topLevel});
  const auto ramp = [](QPointF from, QPointF to) {
    QLinearGradient gradient(from, to);
    gradient.setStops({{0, Qt::black}, {1, Qt::white}});
    return gradient;
  };
  painter.fillRect(QRectF(area.left(), area.bottom() + rampGap, area.width(), rampWidth),
                   ramp({black.x(), 0}, {white.x(), 0}));
  painter.fillRect(QRectF(0, area.top(), rampWidth, area.height()), ramp({0, black.y()}, {0, white.y()}));
  painter.setPen(QPen(palette().mid(), 0));
  painter.drawLine(black, white);
}

void CurveGraph::drawGuides(QPainter& painter, QPointF held) const {
  const QColor color = mixedColor(palette().base().color(), palette().link().color(), 0.5);
  const QPoint from = held.toPoint();
  const QRect area = plot().toRect();
  painter.fillRect(QRect(from, QPoint(from.x(), area.bottom())), color);
  painter.fillRect(QRect(QPoint(area.left(), from.y()), from), color);
}

void CurveGraph::drawCurve(QPainter& painter, const Curve& curve) const {
  if (curve.outputs.size() < 2) return;
  // Single strokes are drawn several times as fast as one smooth path.
  QList<QLineF> strokes;
  const double step = topLevel / double(curve.outputs.size() - 1);
  QPointF from = toWidget({0, curve.outputs.front()});
  for (std::size_t index = 1; index < curve.outputs.size(); ++index) {
    const QPointF to = toWidget({double(index) * step, curve.outputs[index]});
    if (index + 1 == curve.outputs.size() || (to - from).manhattanLength() >= shortestStroke)
      strokes.append({std::exchange(from, to), to});
  }
  const QColor color = curve.isQuiet ? mixedColor(palette().base().color(), curve.color, 0.6) : curve.color;
  painter.setPen(QPen(color, curve.isQuiet ? 1.2 : 1.7, Qt::SolidLine, Qt::SquareCap));
  painter.drawLines(strokes);
}

void CurveGraph::drawHandle(QPainter& painter, int index) const {
  const Handle& handle = handles_[index];
  const bool isHovered = hovered() == index;
  const QBrush color = isHovered ? palette().link() : palette().text();
  const double radius = (isHovered ? hoveredRadius : handleRadius) - (handle.isFilled ? 0 : 0.75);
  painter.setPen(handle.isFilled ? QPen(palette().base(), 1) : QPen(color, 1.2));
  painter.setBrush(handle.isFilled ? color : palette().base());
  painter.drawEllipse(toWidget(handle.place), radius, radius);
}
