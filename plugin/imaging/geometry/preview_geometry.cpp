/*
 * Converts positions between image units and preview pixels. On the way to the preview, a
 * rectangle is shifted and scaled from `shown` to `area`, rounded to pixels and then mirrored and
 * turned; the way back undoes the orientation first and then scales without rounding. The point
 * functions pass empty rectangles through the same two conversions.
 */
#include "imaging/geometry/preview_geometry.h"

#include <algorithm>
#include <cmath>

namespace {

// Sums of four such coordinates, as `orientRect` makes them, still fit into a 32-bit int.
constexpr double farthestPixel = 1 << 28;

/// What `value` becomes when `from` is scaled to `to`; 0 when there is nothing to scale.
double scaled(double value, double from, double to) {
  return from > 0 ? value * to / from : 0;
}

int toPixel(double position, bool isZoomed) {
  // The two differ below zero: -0.7 becomes -1 when zoomed and 0 otherwise.
  const double rounded = isZoomed ? std::floor(position + 0.5) : std::trunc(position + 0.5);
  // The comparison is false for NaN, which so ends at the lower limit and never reaches the
  // conversion to int.
  return rounded > -farthestPixel ? int(std::min(rounded, farthestPixel)) : int(-farthestPixel);
}

}  // namespace

Rect previewArea(const Rect& window, const OrientationEntry& orientation) {
  return orientation.turn ? swapRectExtent(window) : window;
}

Rect imageRectToPreviewRect(const DoubleRect& rect, const PreviewGeometry& preview, Oriented oriented) {
  const auto& [area, shown, isZoomed, orientation] = preview;
  const double width = rectWidth(area), height = rectHeight(area);
  const int left = toPixel(scaled(rect.x - shown.x, shown.width, width) + area.left, isZoomed);
  const int top = toPixel(scaled(rect.y - shown.y, shown.height, height) + area.top, isZoomed);
  // The far edges are measured from the rounded near ones: a scaled width of 10.4 from a left of 3
  // ends at 13, whatever fraction was rounded off the left.
  const Rect result{left, top, toPixel(scaled(rect.width, shown.width, width) + left, isZoomed),
                    toPixel(scaled(rect.height, shown.height, height) + top, isZoomed)};
  return oriented == Oriented::yes ? orientRect(result, area, orientation) : result;
}

DoubleRect previewRectToImageRect(const Rect& rect, const PreviewGeometry& preview, Oriented oriented) {
  const auto& [area, shown, isZoomed, orientation] = preview;
  const double width = rectWidth(area), height = rectHeight(area);
  const Rect pixels = oriented == Oriented::yes ? unorientRect(rect, area, orientation) : rect;
  return {scaled(pixels.left - area.left, width, shown.width) + shown.x,
          scaled(pixels.top - area.top, height, shown.height) + shown.y,
          scaled(rectWidth(pixels), width, shown.width), scaled(rectHeight(pixels), height, shown.height)};
}

Point imagePointToPreviewPoint(DoublePoint point, const PreviewGeometry& preview) {
  // An empty rectangle marks an edge between pixels: in an area from 0 to 100, 30 is mirrored to
  // 70, not 69.
  const Rect pixel = imageRectToPreviewRect({point.x, point.y, 0, 0}, preview, Oriented::yes);
  return {pixel.left, pixel.top};
}

DoublePoint previewPointToImagePoint(Point point, const PreviewGeometry& preview) {
  const DoubleRect position =
      previewRectToImageRect({point.x, point.y, point.x, point.y}, preview, Oriented::yes);
  return {position.x, position.y};
}

FrameOutline outlineOnPreview(const DoubleRect& rect, double angle, const PreviewGeometry& preview) {
  const DoubleRect& shown = preview.shown;
  const double width = rectWidth(preview.area), height = rectHeight(preview.area);
  // Fractions are kept, and the orientation is left to the caller.
  return {{scaled(rect.x - shown.x, shown.width, width) + preview.area.left,
           scaled(rect.y - shown.y, shown.height, height) + preview.area.top,
           scaled(rect.width, shown.width, width), scaled(rect.height, shown.height, height)},
          angle};
}

Rect squareOnPicture(Point position, int radius, const PreviewGeometry& preview) {
  // The negative inset grows the pixel on each side: a radius of 2 gives a square of 5 by 5.
  const Rect square = insetRect({position.x, position.y, position.x + 1, position.y + 1}, -radius, -radius);
  // `area` is the picture before it is turned, so clipping has to follow the way back.
  return clipRectTo(unorientRect(square, preview.area, preview.orientation), preview.area);
}
