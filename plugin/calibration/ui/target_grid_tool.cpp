#include "calibration/ui/target_grid_tool.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>

#include "calibration/target_patches.h"
#include "workbench/preview_transform.h"

namespace {

constexpr double cornerReach = 8, handleSide = 7, markerSide = 10;  // points

QPointF pointOf(DoublePoint point) {
  return {point.x, point.y};
}

QPolygonF polygonOf(const Quad& quad) {
  return QList{pointOf(quad[0]), pointOf(quad[1]), pointOf(quad[2]), pointOf(quad[3]), pointOf(quad[0])};
}

QPen cosmeticPen(const QColor& color, double width) {
  QPen pen(color, width);
  pen.setCosmetic(true);
  return pen;
}

void paintSquare(QPainter& painter, DoublePoint centre, double side, const QColor& fill, const QColor& rim) {
  painter.setPen(cosmeticPen(rim, 1));
  painter.setBrush(fill);
  painter.drawRect(QRectF(centre.x - side / 2, centre.y - side / 2, side, side));
}

/// Gives as much of `step` as keeps `box` on the preview.
DoublePoint limitedStep(DoublePoint step, const DoubleRect& box, const QRectF& seen) {
  const auto limited = [](double wanted, double start, double length, double end) {
    return std::clamp(wanted, std::min(-start, 0.0), std::max(end - start - length, 0.0));
  };
  return {limited(step.x, box.x, box.width, seen.width()), limited(step.y, box.y, box.height, seen.height())};
}

}  // namespace

void TargetGridTool::setKind(TargetKind kind) {
  kind_ = kind;
  workbench_.repaintTools();
}

void TargetGridTool::fitToFrame() {
  const DoubleRect& shown = geometry().shown;
  const DoubleRect room{shown.x + shown.width / 40, shown.y + shown.height / 40, shown.width * 0.95,
                        shown.height * 0.95};
  DoubleRect rect = intersectRectDouble(workbench_.frame().scanRect(), room);
  if (!(rect.width > 0 && rect.height > 0)) rect = room;
  const QRectF seen = imageToPreview(geometry()).mapRect(QRectF(rect.x, rect.y, rect.width, rect.height));
  place(quadFromRect({seen.x(), seen.y(), seen.width(), seen.height()}));
}

void TargetGridTool::bringIntoView() {
  if (!isQuadInsideRect(workbench_.frame().it8Corners, geometry().shown)) fitToFrame();
}

Quad TargetGridTool::shownCorners() const {
  if (drag_) return drag_->now;
  Quad corners = workbench_.frame().it8Corners;
  for (DoublePoint& corner : corners) {
    const QPointF seen = toPreview(corner, geometry());
    corner = {seen.x(), seen.y()};
  }
  return corners;
}

void TargetGridTool::place(const Quad& corners) {
  workbench_.editFrame([&](FrameSettings& frame) {
    std::ranges::transform(corners, frame.it8Corners.begin(),
                           [&](DoublePoint corner) { return toImage(pointOf(corner), geometry()); });
    const DoubleRect box = intersectRectDouble(quadBoundsRect(frame.it8Corners), geometry().shown);
    if (box.width > 0 && box.height > 0) frame.setUprightRect(box);
  });
}

std::optional<TargetGridTool::Drag> TargetGridTool::grabAt(const PreviewPointer& pointer) const {
  const DoublePoint position{pointer.position.x(), pointer.position.y()};
  const Quad corners = shownCorners();
  const auto corner = findNearestQuadCorner(position, corners, cornerReach * pointer.pixelsPerPoint);
  if (!corner && !polygonOf(corners).containsPoint(pointer.position, Qt::OddEvenFill)) return {};
  return Drag{corner, position, corners, corners};
}

void TargetGridTool::press(const PreviewPointer& pointer) {
  if (pointer.button == Qt::LeftButton) drag_ = grabAt(pointer);
}

void TargetGridTool::drag(const PreviewPointer& pointer) {
  if (!drag_) return;
  const DoublePoint step = DoublePoint{pointer.position.x(), pointer.position.y()} - drag_->start;
  const auto& [corner, start, from, now] = *drag_;
  const DoubleRect moving =
      corner ? DoubleRect{from[std::size_t(*corner)].x, from[std::size_t(*corner)].y} : quadBoundsRect(from);
  for (std::size_t i = 0; i < from.size(); ++i) {
    if (!corner || int(i) == *corner)
      drag_->now[i] = from[i] + limitedStep(step, moving, seenRect(geometry()));
  }
}

void TargetGridTool::release(const PreviewPointer& pointer) {
  drag(pointer);
  if (const auto finished = std::exchange(drag_, {})) place(finished->now);
}

bool TargetGridTool::cancel() {
  return std::exchange(drag_, {}).has_value();
}

QCursor TargetGridTool::cursor(const PreviewPointer& pointer) const {
  const auto grabbed = drag_ ? drag_ : grabAt(pointer);
  return !grabbed ? Qt::ArrowCursor : grabbed->corner ? Qt::CrossCursor : Qt::SizeAllCursor;
}

void TargetGridTool::paint(QPainter& painter, double pixelsPerPoint) const {
  const Quad corners = shownCorners();
  QPainterPath lines;
  lines.addPolygon(polygonOf(corners));
  const auto mapping = buildQuadMapping(corners);
  const auto cellOf = [&](const DoubleRect& place) {
    return mapUnitPointsToQuad(*mapping, quadFromRect(place));
  };
  if (mapping) {
    for (const TargetWindow& window : targetWindows(kind_)) lines.addPolygon(polygonOf(cellOf(window.place)));
  }
  painter.setRenderHint(QPainter::Antialiasing);
  painter.strokePath(lines, cosmeticPen(QColor(0, 0, 0, 110), 3));
  painter.strokePath(lines, cosmeticPen(Qt::white, 1));
  if (drag_) return;

  if (mapping) {
    const double side = markerSide * pixelsPerPoint;
    paintSquare(painter, quadCenter(cellOf(whiteMarkerRect(kind_))), side, Qt::white, Qt::black);
    paintSquare(painter, quadCenter(cellOf(blackMarkerRect(kind_))), side, Qt::black, Qt::white);
  }
  for (const DoublePoint corner : corners)
    paintSquare(painter, corner, handleSide * pixelsPerPoint, Qt::white, Qt::black);
}
