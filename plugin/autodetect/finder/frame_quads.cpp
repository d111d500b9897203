/*
 * Carries the corners that a search found into a frame's settings and puts several finds into
 * reading order. Corners arrive in preview pixels, and quadInInches() has to convert them before
 * setFrameOutline() or setFrameFromQuad() stores them, since those two expect inches.
 */
#include "autodetect/finder/frame_quads.h"

#include <algorithm>
#include <cmath>

namespace {

DoubleRect pixelArea(const PreviewGeometry& geometry) {
  const Rect& area = geometry.area;
  return {double(area.left), double(area.top), double(rectWidth(area)), double(rectHeight(area))};
}

Quad mapped(Quad quad, const DoubleRect& from, const DoubleRect& to) {
  // An area without width or height would mean a division by zero, so it gives a default Quad.
  if (from.width <= 0 || from.height <= 0) return {};
  for (DoublePoint& corner : quad) {
    corner = {to.x + (corner.x - from.x) * to.width / from.width,
              to.y + (corner.y - from.y) * to.height / from.height};
  }
  return quad;
}

/// Clockwise from the horizontal, at most a quarter turn either way.
double slopeAngle(DoublePoint edge) {
  // An edge that runs leftwards is reversed first: (-10, 1) gives the angle of (10, -1), about
  // -5.7 degrees instead of 174.3.
  return edge.x < 0 ? std::atan2(-edge.y, -edge.x) : std::atan2(edge.y, edge.x);
}

}  // namespace

DeskewedQuad deskewQuad(const Quad& quad) {
  const auto top = std::size_t(std::ranges::min_element(quad, {}, &DoublePoint::y) - quad.begin());
  const double slope = std::ranges::min(slopeAngle(quad[(top + 1) % 4] - quad[top]),
                                        slopeAngle(quad[(top + 3) % 4] - quad[top]), {},
                                        [](double angle) { return std::abs(angle); });
  return {rotateQuadAbout(quad, -slope, quadCenter(quad)), -slope};
}

std::vector<Quad> orderedByRows(std::vector<Quad> quads) {
  std::ranges::sort(quads, {}, [](const Quad& quad) { return quadCenter(quad).y; });
  for (auto first = quads.begin(); first != quads.end();) {
    const DoubleRect bounds = quadBoundsRect(*first);
    // The search starts after the row's topmost quad, so a row holds at least one and the loop
    // moves on.
    const auto last = std::find_if(first + 1, quads.end(), [&](const Quad& quad) {
      return quadCenter(quad).y > bounds.y + bounds.height;
    });
    std::ranges::sort(first, last, {}, [](const Quad& quad) { return quadCenter(quad).x; });
    first = last;
  }
  return quads;
}

Quad quadInInches(const Quad& pixels, const PreviewGeometry& geometry) {
  return mapped(pixels, pixelArea(geometry), geometry.shown);
}

void setFrameOutline(FrameSettings& frame, const Quad& corners) {
  const RotatedRect fitted = fitRotatedRectToQuad(corners);
  frame.frameRect = fitted.rect;
  frame.rotationAngle = float(-fitted.angle);
  // The scan rectangle is the upright box around the fitted corners, not around the ones passed
  // in.
  frame.rotationBox = quadBoundsRect(fitted.corners);
  frame.setScanRect(frame.rotationBox);
}

void setFrameFromQuad(FrameSettings& frame, const Quad& corners) {
  setFrameOutline(frame, corners);
  frame.it8Corners = corners;
}
