#include "mainwindow/preview/measuring_tool.h"

#include <QApplication>
#include <cmath>

#include "mainwindow/frames/frame_painting.h"
#include "mainwindow/main_workbench.h"
#include "widgets/look/artwork.h"
#include "workbench/preview_transform.h"

namespace {

constexpr std::size_t mostPoints = 4;
constexpr double markerReach = 10, longestClick = 3;  // points
constexpr int measureCursor = 428;

bool isWithin(QPointF offset, double reach) {
  return std::abs(offset.x()) <= reach && std::abs(offset.y()) <= reach;
}

/// The middle of the nearest pixel of the preview, in inches.
DoublePoint pixelAt(QPointF position, const PreviewGeometry& geometry) {
  const QRectF seen = seenRect(geometry);
  return toImage({std::clamp(std::floor(position.x()), 0.0, seen.width() - 1) + 0.5,
                  std::clamp(std::floor(position.y()), 0.0, seen.height() - 1) + 0.5},
                 geometry);
}

}  // namespace

void addFixedMeasuringPoint(MainWorkbench& workbench, QPointF previewPosition) {
  std::vector<DoublePoint> points = workbench.measuringPoints();
  if (points.size() == mostPoints) return QApplication::beep();
  points.push_back(pixelAt(previewPosition, workbench.preview().geometry));
  workbench.setMeasuringPoints(std::move(points));
}

void drawMeasuringPointMarkers(QPainter& painter, const MainWorkbench& workbench, double pixelsPerPoint) {
  int number = 0;
  for (const DoublePoint point : workbench.measuringPoints()) {
    drawMarker(painter, toPreview(point, workbench.preview().geometry), Marker::ring,
               std::to_string(++number), pixelsPerPoint);
  }
}

void MeasuringTool::press(const PreviewPointer& pointer) {
  const PreviewGeometry& geometry = workbench_.preview().geometry;
  const std::vector<DoublePoint>& points = workbench_.measuringPoints();
  const auto hit = std::ranges::find_if(points, [&](DoublePoint point) {
    return isWithin(pointer.position - toPreview(point, geometry), markerReach * pointer.pixelsPerPoint);
  });
  if (hit != points.end()) {
    held_ = {std::size_t(hit - points.begin()), pointer.position, points};
  } else if (seenRect(geometry).contains(pointer.position)) {
    addFixedMeasuringPoint(workbench_, pointer.position);
  }
}

void MeasuringTool::drag(const PreviewPointer& pointer) {
  if (!held_) return;
  held_->isDragged |= !isWithin(pointer.position - held_->start, longestClick * pointer.pixelsPerPoint);
  if (!held_->isDragged) return;
  std::vector<DoublePoint> points = held_->before;
  points[held_->index] = pixelAt(pointer.position, workbench_.preview().geometry);
  workbench_.setMeasuringPoints(std::move(points));
}

void MeasuringTool::release(const PreviewPointer&) {
  std::optional<Held> held = std::exchange(held_, {});
  if (!held || held->isDragged) return;
  held->before.erase(held->before.begin() + std::ptrdiff_t(held->index));
  workbench_.setMeasuringPoints(std::move(held->before));
}

bool MeasuringTool::cancel() {
  std::optional<Held> held = std::exchange(held_, {});
  if (held) workbench_.setMeasuringPoints(std::move(held->before));
  return held.has_value();
}

QCursor MeasuringTool::cursor(const PreviewPointer&) const {
  return artworkCursor(measureCursor);
}
