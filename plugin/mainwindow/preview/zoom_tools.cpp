#include "mainwindow/preview/zoom_tools.h"

#include <cmath>

#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_zoom.h"
#include "platform/string_table.h"
#include "widgets/look/artwork.h"
#include "widgets/picture/draw_bitmap.h"
#include "workbench/preview_transform.h"

namespace {

enum Cursor { zoomIn = 450, zoomOut = 451, noFurther = 452, showAll = 1009 };
constexpr double longestZoomClick = 9;  // points

}  // namespace

void ZoomTool::press(const PreviewPointer& pointer) {
  if (pointer.modifiers.testFlag(Qt::ShiftModifier)) {
    workbench_.zoom().zoomPreviewOut();
  } else if (pointer.modifiers.testFlag(Qt::AltModifier) && workbench_.zoom().isZoomed()) {
    workbench_.zoom().leaveZoomToFrame();
  } else {
    start_ = pointer.position;
  }
}

void ZoomTool::drag(const PreviewPointer& pointer) {
  if (!start_) return;
  const QPointF way = (pointer.position - *start_) / pointer.pixelsPerPoint;
  if (end_ || std::max(std::abs(way.x()), std::abs(way.y())) > longestZoomClick) end_ = pointer.position;
}

void ZoomTool::release(const PreviewPointer& pointer) {
  drag(pointer);
  const auto start = std::exchange(start_, {}), end = std::exchange(end_, {});
  const PreviewGeometry geometry = workbench_.preview().geometry;
  if (end) {
    workbench_.zoom().zoomToImageRect(imageRectBetween(*start, *end, geometry));
  } else if (start) {
    workbench_.zoom().zoomInAtPoint(toImage(*start, geometry));
  }
}

bool ZoomTool::cancel() {
  end_.reset();
  return std::exchange(start_, {}).has_value();
}

QCursor ZoomTool::cursor(const PreviewPointer& pointer) const {
  const PreviewZoom& zoom = workbench_.zoom();
  if (pointer.modifiers.testFlag(Qt::ShiftModifier)) {
    return artworkCursor(zoom.isZoomed() ? zoomOut : noFurther);
  }
  if (pointer.modifiers.testFlag(Qt::AltModifier) && zoom.isZoomed()) return artworkCursor(showAll);
  return artworkCursor(nextLargerZoom(zoom.percent(), zoom.range()) ? zoomIn : noFurther);
}

void ZoomTool::paint(QPainter& painter, double) const {
  if (!end_) return;
  drawContrastOutline(painter, QRectF(*start_, *end_).normalized() & seenRect(workbench_.preview().geometry));
}

void ZoomPlacer::begin(int percent) {
  percent_ = percent;
  position_ = seenRect(workbench_.preview().geometry).center();
  if (!scope_) scope_ = workbench_.useTool(*this);
  workbench_.shell().showHint(stringText(Text::zoomPlaceHint));
}

void ZoomPlacer::hover(const PreviewPointer& pointer) {
  position_ = pointer.position;
  workbench_.shell().showHint(stringText(Text::zoomPlaceHint));
}

void ZoomPlacer::release(const PreviewPointer& pointer) {
  PreviewZoom& zoom = workbench_.zoom();
  zoom.zoomToImageRect(zoom.areaAt(toImage(pointer.position, workbench_.preview().geometry), percent_));
  cancel();
}

bool ZoomPlacer::cancel() {
  scope_ = {};
  workbench_.shell().showHint({});
  return true;
}

QCursor ZoomPlacer::cursor(const PreviewPointer&) const {
  return artworkCursor(zoomIn);
}

void ZoomPlacer::paint(QPainter& painter, double) const {
  const PreviewGeometry& geometry = workbench_.preview().geometry;
  const auto [x, y, width, height] = workbench_.zoom().areaAt(toImage(position_, geometry), percent_);
  drawContrastOutline(painter, imageToPreview(geometry).mapRect(QRectF(x, y, width, height)));
}
