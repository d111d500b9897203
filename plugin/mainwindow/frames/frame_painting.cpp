#include "mainwindow/frames/frame_painting.h"

#include <QPainter>
#include <QPainterPath>
#include <ranges>

#include "mainwindow/frames/frame_edits.h"
#include "workbench/preview_transform.h"

namespace {

// In points of the screen.
constexpr double handleRadius = 7, handleInset = 3, cornerSide = 6, markerRadius = 7;

const QColor shade(0, 0, 0, 190);

QPolygonF outlineOf(const FrameShape& shape, const PreviewGeometry& preview) {
  QPolygonF outline;
  for (const DoublePoint corner : shape.corners()) outline << toPreview(corner, preview);
  return outline;
}

/// A dark seam keeps the line visible on every picture.
void stroke(QPainter& painter, const QPainterPath& path, const QColor& color, double points,
            double pixelsPerPoint) {
  const auto pen = [&](const QColor& ink, double width) {
    return QPen(ink, width * pixelsPerPoint, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
  };
  painter.strokePath(path, pen(shade, points + 1.8));
  painter.strokePath(path, pen(color, points));
}

QPainterPath closedPath(const QPolygonF& outline) {
  QPainterPath path;
  path.addPolygon(outline);
  path.closeSubpath();
  return path;
}

/// Half circles on the inner side of each edge.
QPainterPath rotationHandles(const QPolygonF& outline, double radius) {
  QPainterPath path;
  const QPointF centre = (outline[0] + outline[2]) / 2;
  for (int side = 0; side < 4; ++side) {
    const QPointF middle = (outline[side] + outline[(side + 1) % 4]) / 2;
    const QRectF circle(middle - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
    const double start = QLineF(middle, centre).angle() - 90;
    path.arcMoveTo(circle, start);
    path.arcTo(circle, start, 180);
  }
  return path;
}

void drawCurrentFrame(QPainter& painter, const FrameSettings& frame, const PreviewGeometry& preview,
                      const QColor& color, double pixelsPerPoint) {
  const QPolygonF outline = outlineOf(shapeOf(frame), preview);
  if (canBeTurned(frame)) {
    stroke(painter, rotationHandles(outline, handleRadius * pixelsPerPoint), color, 1.2, pixelsPerPoint);
  }
  stroke(painter, closedPath(outline), color, 1.6, pixelsPerPoint);
  const double half = cornerSide * pixelsPerPoint / 2;
  painter.setPen(QPen(shade, pixelsPerPoint));
  painter.setBrush(color);
  for (const QPointF corner : outline) {
    painter.drawRect(QRectF(corner - QPointF(half, half), corner + QPointF(half, half)));
  }
}

void drawLabel(QPainter& painter, QPointF centre, const std::string& text, double points,
               double pixelsPerPoint) {
  QFont font = painter.font();
  font.setPixelSize(std::max(1, qRound(points * pixelsPerPoint)));
  font.setBold(true);
  QPainterPath letters;
  letters.addText(0, 0, font, QString::fromStdString(text));
  letters.translate(centre - letters.boundingRect().center());
  painter.strokePath(letters, QPen(shade, 3 * pixelsPerPoint, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.fillPath(letters, Qt::white);
}

}  // namespace

std::array<QPointF, 4> rotationHandlePoints(const FrameShape& shape, const PreviewGeometry& preview,
                                            double pixelsPerPoint) {
  const QPolygonF outline = outlineOf(shape, preview);
  std::array<QPointF, 4> points;
  for (int side = 0; side < 4; ++side) {
    QLineF inwards((outline[side] + outline[(side + 1) % 4]) / 2, (outline[0] + outline[2]) / 2);
    inwards.setLength(handleInset * pixelsPerPoint);
    points[side] = inwards.p2();
  }
  return points;
}

void drawFrameShapes(QPainter& painter, const FrameList& frames, const PreviewGeometry& preview,
                     const QColor& color, double pixelsPerPoint) {
  for (const FrameSettings& other : frames | std::views::drop(1)) {
    stroke(painter, closedPath(outlineOf(shapeOf(other), preview)), Qt::white, 1.2, pixelsPerPoint);
  }
  drawCurrentFrame(painter, frames.front(), preview, color, pixelsPerPoint);
}

void drawFrameNumbers(QPainter& painter, std::span<const FrameSettings> frames,
                      const PreviewGeometry& preview, double pixelsPerPoint) {
  int number = 0;
  for (const FrameSettings& frame : frames) {
    drawLabel(painter, toPreview(shapeOf(frame).centre(), preview), std::to_string(++number), 28,
              pixelsPerPoint);
  }
}

void drawMarker(QPainter& painter, QPointF position, Marker marker, const std::string& label,
                double pixelsPerPoint) {
  const double radius = markerRadius * pixelsPerPoint;
  QPainterPath path;
  if (marker != Marker::cross) path.addEllipse(position, radius, radius);
  if (marker != Marker::ring) {
    for (const QPointF direction : {QPointF(1, 0), QPointF(-1, 0), QPointF(0, 1), QPointF(0, -1)}) {
      path.moveTo(position + 0.35 * radius * direction);
      path.lineTo(position + 1.4 * radius * direction);
    }
  }
  stroke(painter, path, Qt::white, 1.3, pixelsPerPoint);
  drawLabel(painter, position + QPointF(1.7 * radius, 1.4 * radius), label, 12, pixelsPerPoint);
}

void drawFrameMarkers(QPainter& painter, const FrameSettings& frame, const DoubleRect& picture,
                      const PreviewGeometry& preview, double pixelsPerPoint) {
  int number = 0;
  for (const DoublePoint fraction : frame.fixpointPositions) {
    if (fraction == DoublePoint()) continue;
    const QPointF position = toPreview({fraction.x * picture.width, fraction.y * picture.height}, preview);
    drawMarker(painter, position, Marker::cross, std::to_string(++number), pixelsPerPoint);
  }
  if (frame.focusMode != FocusMode::none) {
    const FrameShape area{frame.focusMode == FocusMode::autoAtCenter ? frame.scanRect() : frame.focusPoint};
    drawMarker(painter, toPreview(area.centre(), preview), Marker::ringWithCross, "F", pixelsPerPoint);
  }
}
