#include "print/layout/picture_size.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "print/layout/frame_geometry.h"

namespace {

struct SliderBreakpoint {
  double resolution, position;
};
constexpr std::array<SliderBreakpoint, 5> sliderBreakpoints{
    {{75, 0}, {150, 25}, {400, 75}, {800, 90}, {1600, 100}}};

double alongBreakpoints(double value, double SliderBreakpoint::*from, double SliderBreakpoint::*to) {
  value = std::clamp(value, sliderBreakpoints.front().*from, sliderBreakpoints.back().*from);
  std::size_t upper = 1;
  while (value > sliderBreakpoints[upper].*from) ++upper;
  const SliderBreakpoint &a = sliderBreakpoints[upper - 1], &b = sliderBreakpoints[upper];
  return std::round(std::lerp(a.*to, b.*to, (value - a.*from) / (b.*from - a.*from)));
}

DoubleRect presetElementSize(const LayoutPicture& picture, const SizePreset& preset) {
  const double longSide = preset.longSide * 10, shortSide = preset.shortSide * 10;
  const auto withPixelOf = [&](double length) {
    return DoubleRect{0, 0, picture.width * length, picture.height * length};
  };
  switch (preset.mode) {
    case SizePreset::Mode::longSide:
      return withPixelOf(longSide / std::max(picture.width, picture.height));
    case SizePreset::Mode::shortSide:
      return withPixelOf(shortSide / std::min(picture.width, picture.height));
    case SizePreset::Mode::originalSize:
      return withPixelOf(millimetresPerInch / picture.ownResolution());
    case SizePreset::Mode::fixedResolution:
      return withPixelOf(millimetresPerInch / preset.resolution);
    case SizePreset::Mode::exactSize:
      break;
  }
  const auto [shorter, longer] = std::minmax(longSide, shortSide);
  return picture.width < picture.height ? DoubleRect{0, 0, shorter, longer}
                                        : DoubleRect{0, 0, longer, shorter};
}

/// The orientation mirrors after it has turned, an element before.
void takeOrientation(LayoutElement& element, const PreviewOrientation& orientation) {
  element.flipH = orientation.flipX != 0;
  element.flipV = orientation.flipY != 0;
  if (orientation.quarterTurns % 2 != 0) std::swap(element.flipH, element.flipV);
  const bool isHalfTurn = element.flipH && element.flipV;
  if (isHalfTurn) element.flipH = element.flipV = false;
  element.angle = normalizedAngle(90 * orientation.quarterTurns + (isHalfTurn ? 180 : 0));
  element.uprightTurns = int(element.angle / 90);
}

}  // namespace

LayoutElement setUpImageElement(const LayoutPicture& picture, const PrintDialogSettings& settings) {
  LayoutElement element{
      .path = picture.path, .mark = picture.mark, .fileOrientation = picture.fileOrientation};
  element.caption.font = element.note.font = settings.textFont;
  element.frame = element.pictureRect = presetElementSize(picture, settings.size);
  element.cropMode = settings.size.mode == SizePreset::Mode::exactSize;
  if (element.cropMode) element.pictureRect = fitAspectInRect(element.frame, picture.aspect());
  if (std::min(element.frame.width, element.frame.height) < smallestFrameSide) scaleElement(element, 1);
  takeOrientation(element, picture.orientation);
  return element;
}

Point visiblePixelSize(const LayoutElement& element, const LayoutPicture& picture) {
  Point seen{
      static_cast<int>(std::lround(picture.width * element.frame.width / element.pictureRect.width)),
      static_cast<int>(std::lround(picture.height * element.frame.height / element.pictureRect.height))};
  if (liesOnItsSide(element)) std::swap(seen.x, seen.y);
  return seen;
}

double effectiveResolution(const LayoutElement& element, const LayoutPicture& picture) {
  return millimetresPerInch *
         std::min(picture.width / element.pictureRect.width, picture.height / element.pictureRect.height);
}

LayoutElement resolutionToFrame(LayoutElement element, const LayoutPicture& picture, double resolution,
                                bool crops) {
  double factor = effectiveResolution(element, picture) / std::max(resolution, 10.0);
  if (!crops) {
    scaleElement(element, factor);
    return element;
  }
  const DoubleRect &frame = element.frame, &rect = element.pictureRect;
  factor = std::max({factor, frame.width / rect.width, frame.height / rect.height});
  const DoublePoint center = centerOf(frame) + factor * (centerOf(rect) - centerOf(frame));
  element.pictureRect = coverFrame(rectAround(center, rect.width * factor, rect.height * factor), frame);
  return element;
}

LayoutElement applySizeField(LayoutElement element, bool isWidth, double length) {
  const DoubleRect before = getRotatedBounds(element);
  DoubleRect frame = element.frame;
  double& side = isWidth != liesOnItsSide(element) ? frame.width : frame.height;
  if (element.isPicture() && !element.cropMode) {
    scaleElement(element, length / side);
  } else {
    side = std::max(length, smallestFrameSide);
    setFrame(element, frame);
  }
  const DoubleRect after = getRotatedBounds(element);
  offsetBy(element, {before.x - after.x, before.y - after.y});
  return element;
}

int resolutionToSliderPosition(double resolution) {
  return static_cast<int>(
      alongBreakpoints(resolution, &SliderBreakpoint::resolution, &SliderBreakpoint::position));
}

double sliderPositionToResolution(int position) {
  return alongBreakpoints(position, &SliderBreakpoint::position, &SliderBreakpoint::resolution);
}
