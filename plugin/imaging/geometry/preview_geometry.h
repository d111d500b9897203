#pragma once

#include "imaging/geometry/frame_outline.h"
#include "imaging/geometry/orientation.h"
#include "imaging/geometry/quad.h"
#include "platform/geometry.h"

/// What the preview shows, and where. Image units are those of the scan area; preview pixels count from the
/// top left of the preview as the user sees it.
struct PreviewGeometry {
  Rect area;         ///< preview pixels before the picture is mirrored and turned: see `previewArea`
  DoubleRect shown;  ///< the image units that fill it: all, or the part that is zoomed in on
  bool isZoomed = false;
  OrientationEntry orientation;

  bool operator==(const PreviewGeometry&) const = default;
};

/// The area of a preview window: width and height change places when the picture is turned.
Rect previewArea(const Rect& window, const OrientationEntry& orientation);

enum class Oriented { no, yes };

Rect imageRectToPreviewRect(const DoubleRect& rect, const PreviewGeometry& preview, Oriented oriented);
DoubleRect previewRectToImageRect(const Rect& rect, const PreviewGeometry& preview, Oriented oriented);

Point imagePointToPreviewPoint(DoublePoint point, const PreviewGeometry& preview);
DoublePoint previewPointToImagePoint(Point point, const PreviewGeometry& preview);

/// A frame's `frameRect`, turned by its `rotationAngle`, on the preview before it is mirrored and turned.
FrameOutline outlineOnPreview(const DoubleRect& rect, double angle, const PreviewGeometry& preview);

/// The square around a pixel as the user sees it, on the preview before it is mirrored and turned, and
/// clipped to that.
Rect squareOnPicture(Point position, int radius, const PreviewGeometry& preview);

/// What the user drags a rectangle by.
enum class DragHandle { whole, topLeft, top, topRight, right, bottomRight, bottom, bottomLeft, left };
