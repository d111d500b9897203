#pragma once

#include <QPointF>
#include <array>
#include <span>
#include <string>

#include "imaging/geometry/frame_shape.h"
#include "settings/frames/frame_list.h"

class QColor;
class QPainter;

// What is painted over the preview. The painter counts in preview pixels.

/// The middles of the four sides, a little inside: where a frame is turned.
std::array<QPointF, 4> rotationHandlePoints(const FrameShape& shape, const PreviewGeometry& preview,
                                            double pixelsPerPoint);

/// The current frame in `color` and with its handles, the others as thin lines.
void drawFrameShapes(QPainter& painter, const FrameList& frames, const PreviewGeometry& preview,
                     const QColor& color, double pixelsPerPoint);
void drawFrameNumbers(QPainter& painter, std::span<const FrameSettings> frames,
                      const PreviewGeometry& preview, double pixelsPerPoint);

enum class Marker { ring, cross, ringWithCross };
/// Can be seen on light and dark pictures, and leaves its own pixel free.
void drawMarker(QPainter& painter, QPointF position, Marker marker, const std::string& label,
                double pixelsPerPoint);
/// The fixpoints of the frame's curves, and where a scanner focuses. `picture` is the whole in inches.
void drawFrameMarkers(QPainter& painter, const FrameSettings& frame, const DoubleRect& picture,
                      const PreviewGeometry& preview, double pixelsPerPoint);
