#include "workbench/detail/detail_geometry.h"

#include <cmath>

namespace {

constexpr int filterReach = 48;
/// Adaptive contrast looks three cells far, of 256 along the frame.
constexpr int contrastCells = 256, contrastReach = 3;
/// Descreening tells text from pictures in blocks that begin at the frame's corner, and looks far around
/// each. It does so at 600 ppi or more, but at no more than twice the file's pixels. Blocks are 17 of those
/// apart.
constexpr int textBlockSteps = 34, textReach = 150;
constexpr double descreenResolution = 600;
/// Keeps an edge or a length that lies between two pixels from being rounded to the other one.
constexpr double slack = 0.01;

struct Stretch {
  double start = 0, length = 0;
};

/// The inches of some pixels along one axis. As for the file, the frame's own inches are divided among its
/// pixels: these seldom begin where one of the whole picture does, and small dust looks different then.
Stretch stretchOf(int first, int end, const Stretch& frame, int frameFirst, int frameEnd, double scale) {
  const double pixel = frame.length / std::max(frameEnd - frameFirst, 1);
  const double place = (frame.start + pixel * (first - frameFirst)) * scale;
  return {std::clamp(place, first + slack, first + 1 - slack) / scale,
          std::max(pixel * (end - first), (end - first - 0.5 + 2 * slack) / scale)};
}

}  // namespace

DetailGeometry::DetailGeometry(const FrameSettings& frame, const PictureFacts& picture)
    : geometry_(frameGeometry(frame, describeDevice(picture))),
      steps_(orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns)) {}

Rect DetailGeometry::viewAround(DoublePoint place, PixelSize size) const {
  const auto pixel = [](double at) { return int(std::clamp(std::floor(at), -1e6, 1e6)); };
  const int x = pixel(place.x * geometry_.xScale), y = pixel(place.y * geometry_.yScale);
  const Rect middle = orientRect({x, y, x + 1, y + 1}, geometry_.picture, steps_);
  const Rect view =
      offsetRect({0, 0, size.width, size.height}, middle.left - size.width / 2, middle.top - size.height / 2);
  return clipRectTo(moveRectInside(view, framePixels()), framePixels());
}

Rect DetailGeometry::withSurroundings(const Rect& pixels, const FrameSettings& frame) const {
  const int cell = std::max(rectWidth(geometry_.pixels), rectHeight(geometry_.pixels)) / contrastCells + 1;
  const bool findsText = frame.inScanFilter && frame.descreenKeepEdges && frame.descreenKeepText;
  const int margin = (findsText ? int(textReach / std::clamp(descreenResolution / geometry_.xScale, 1.0, 2.0))
                                : filterReach) +
                     (frame.adaptiveContrastOn ? contrastReach * cell : 0);
  Rect upright = clipRectTo(unorientRect(insetRect(pixels, -margin, -margin), geometry_.picture, steps_),
                            geometry_.pixels);
  if (findsText) {
    upright.left -= (upright.left - geometry_.pixels.left) % textBlockSteps;
    upright.top -= (upright.top - geometry_.pixels.top) % textBlockSteps;
  }
  return orientRect(upright, geometry_.picture, steps_);
}

DoubleRect DetailGeometry::areaOf(const Rect& pixels) const {
  const Rect upright = unorientRect(pixels, geometry_.picture, steps_);
  const Rect& frame = geometry_.pixels;
  const DoubleRect& area = geometry_.area;
  const Stretch x =
      stretchOf(upright.left, upright.right, {area.x, area.width}, frame.left, frame.right, geometry_.xScale);
  const Stretch y = stretchOf(upright.top, upright.bottom, {area.y, area.height}, frame.top, frame.bottom,
                              geometry_.yScale);
  return {x.start, y.start, x.length, y.length};
}

DoublePoint DetailGeometry::middleOf(const Rect& pixels) const {
  const Point middle = rectCenter(pixels);
  const DoubleRect area = areaOf({middle.x, middle.y, middle.x + 1, middle.y + 1});
  return {area.x + area.width / 2, area.y + area.height / 2};
}

FrameSettings DetailGeometry::frameOf(const Rect& pixels, FrameSettings frame) const {
  const DoubleRect whole = frame.scanRect();
  frame.setUprightRect(areaOf(pixels));
  frame.rotationBox = whole;
  return frame;
}
