#include "retouch/ui/clone/clone_tool.h"

#include <QPainter>
#include <cmath>
#include <limits>

#include "retouch/clone/clone_painting.h"
#include "workbench/preview_transform.h"

namespace {

Point pixelUnder(QPointF position) {
  return {int(std::floor(position.x())), int(std::floor(position.y()))};
}

/// White with a dark seam, so that it shows on every picture.
void drawBrush(QPainter& painter, QPointF middle, Point size, bool isSource) {
  const QPointF across(size.x / 2.0, 0), down(0, size.y / 2.0);
  painter.setBrush(Qt::NoBrush);
  for (QPen pen : {QPen(QColor(0, 0, 0, 150), 3), QPen(Qt::white, 1)}) {
    pen.setCosmetic(true);
    painter.setPen(pen);
    painter.drawEllipse(middle, across.x(), down.y());
    if (isSource)
      painter.drawLines(QList<QLineF>{{middle - across, middle + across}, {middle - down, middle + down}});
  }
}

}  // namespace

CloneTool::CloneTool(Workbench& workbench, const CloneRecord& record,
                     std::function<void(CloneStroke)> finished)
    : workbench_(workbench), record_(record), finished_(std::move(finished)) {
  connect(&workbench, &Workbench::previewChanged, this, &CloneTool::onPreviewChanged);
}

void CloneTool::onPreviewChanged() {
  if (!wet_) return;
  const bool fits = wet_->fits(geometry());
  if (!fits) stroke_.reset();
  if (!fits || (!stroke_ && !keepsWetPaint_)) wet_.reset();
}

CloneGrid CloneTool::grid() const {
  const DoubleRect& shown = geometry().shown;
  return {record_,
          {shown.x, shown.y},
          {rectWidth(geometry().area) / shown.width, rectHeight(geometry().area) / shown.height}};
}

QTransform CloneTool::toSeen() const {
  PreviewGeometry unturned = geometry();
  unturned.orientation = {};
  return imageToPreview(unturned).inverted() * imageToPreview(geometry());
}

CloneStroke CloneTool::emptyStroke() const {
  const CloneBrush& brush = record_.brush;
  const auto units = [&](double inches) {
    return int(std::clamp<double>(std::round(inches * record_.unitsPerInch), 1,
                                  std::numeric_limits<std::uint16_t>::max()));
  };
  CloneStroke stroke{units(brush.width), units(brush.height), brush.tip, brush.autoTexture};
  if (geometry().orientation.turn) std::swap(stroke.width, stroke.height);
  stroke.tip.shape = unorientBrushShape(brush.tip.shape, geometry().orientation);
  return stroke;
}

Point CloneTool::brushSize() const {
  const Point size = grid().brushInPixels(emptyStroke());
  return geometry().orientation.turn ? Point{size.y, size.x} : size;
}

Point CloneTool::placeOf(QPointF seen) const {
  const QPointF unturned = toSeen().inverted().map(seen);
  return grid().placeInUnits({unturned.x(), unturned.y()});
}

bool CloneTool::marksSource(const PreviewPointer& pointer) const {
  return pointer.modifiers.testFlag(Qt::AltModifier) || !canPaint();
}

void CloneTool::press(const PreviewPointer& pointer) {
  if (pointer.button != Qt::LeftButton || workbench_.preview().isEmpty()) return;
  pointer_ = pointer.position;
  const Point place = placeOf(pointer.position);
  if (marksSource(pointer)) {
    marked_ = place;
    if (onSourceMarked) onSourceMarked();
    return;
  }
  if (const auto source = std::exchange(marked_, {})) way_ = {source->x - place.x, source->y - place.y};
  if (!wet_) wet_.emplace(workbench_);
  stroke_ = emptyStroke();
  texture_.reset();
  const Point size = grid().brushInPixels(*stroke_);
  mask_ = buildBrushMask(size.x, size.y, stroke_->tip);
  lastDab_ = pixelUnder(pointer.position);
  dabAt(lastDab_);
  wet_->show();
}

void CloneTool::drag(const PreviewPointer& pointer) {
  pointer_ = pointer.position;
  if (!stroke_) return;
  const Point now = pixelUnder(pointer.position);
  const std::vector<Point> dabs = dabsAlongDrag(lastDab_, now, brushSize());
  if (dabs.empty()) return;
  for (const Point dab : dabs) dabAt(dab);
  lastDab_ = now;
  wet_->show();
}

void CloneTool::dabAt(Point seen) {
  const CloneGrid pixels = grid();
  const Point middle = placeOf(QPointF(seen.x, seen.y));
  const Point corner{middle.x - stroke_->width / 2, middle.y - stroke_->height / 2};
  const Point way = stroke_->autoTexture ? wayToTexture(corner) : way_.value_or(Point{});
  const ClonePoint point{corner, {corner.x + way.x, corner.y + way.y}};
  const Point size = pixels.brushInPixels(*stroke_);
  if (!clipClonePair(point, size, pixels, pixels.frame)) return;
  stroke_->points.push_back(point);
  const auto dab = clipClonePair(point, size, pixels, clipRectTo(pixels.frame, geometry().area));
  if (dab && !mask_.isEmpty()) wet_->paint(*dab, mask_);
}

/// Dabs that lie close together share one search.
Point CloneTool::wayToTexture(Point corner) {
  constexpr int searchesPerBrush = 6;
  if (texture_ && std::abs(corner.x - texture_->corner.x) * searchesPerBrush < stroke_->width &&
      std::abs(corner.y - texture_->corner.y) * searchesPerBrush < stroke_->height)
    return texture_->way;

  const CloneGrid pixels = grid();
  const Point way = way_.value_or(Point{}), size = pixels.brushInPixels(*stroke_);
  const Point target = pixels.placeInPixels(corner);
  const Point source = pixels.placeInPixels({corner.x + way.x, corner.y + way.y});
  const Point found = findBestTexture(wet_->pixels(), clipRectTo(pixels.frame, geometry().area),
                                      offsetRect({0, 0, size.x, size.y}, target.x, target.y), source);
  // Under a zoom the source may lie where the preview has no pixels to compare.
  texture_ = {corner, found == source
                          ? way
                          : pixels.wayInUnits({double(found.x - target.x), double(found.y - target.y)})};
  return texture_->way;
}

void CloneTool::release(const PreviewPointer& pointer) {
  drag(pointer);
  auto stroke = std::exchange(stroke_, {});
  if (!stroke) return;
  if (!stroke->points.empty()) {
    keepsWetPaint_ = true;
    finished_(std::move(*stroke));
  }
  // After a stroke that painted nothing, no new preview will come and replace the paint.
  if (!keepsWetPaint_) wet_.reset();
}

void CloneTool::doubleClick(const PreviewPointer& pointer) {
  press(pointer);
  release(pointer);
}

bool CloneTool::cancel() {
  if (!std::exchange(stroke_, {})) return false;
  wet_.reset();
  return true;
}

QCursor CloneTool::cursor(const PreviewPointer& pointer) const {
  if (!seenRect(geometry()).contains(pointer.position)) return Qt::ArrowCursor;
  return marksSource(pointer) ? Qt::CrossCursor : Qt::BlankCursor;
}

void CloneTool::paint(QPainter& painter, double) const {
  if (workbench_.preview().isEmpty()) return;
  const CloneGrid pixels = grid();
  const Point size = pixels.brushInPixels(emptyStroke());
  const auto drawAt = [&](Point units, bool isSource) {
    const Point middle = pixels.placeInPixels(units);
    drawBrush(painter, QPointF(middle.x, middle.y), size, isSource);
  };
  painter.save();
  painter.setTransform(toSeen(), true);
  if (wet_) wet_->draw(painter);
  if (marked_) drawAt(*marked_, true);
  if (pointer_) {
    const Point place = placeOf(*pointer_);
    drawAt(place, false);
    if (way_ && !marked_) drawAt({place.x + way_->x, place.y + way_->y}, true);
  }
  painter.restore();
}
