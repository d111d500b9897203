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

// An element's mirrors and quarter turns are so many turns after one mirroring of left and right, or none.
bool isMirrored(const LayoutElement& element) {
  return element.flipH != element.flipV;
}
int turnsOf(const LayoutElement& element) {
  return quarterTurnsOf(element.angle) + (element.flipV ? 2 : 0);
}

/// The picture and its frame turn as a whole, so the frame shows the same part.
void turnRects(LayoutElement& element, int turns) {
  DoubleRect &frame = element.frame, &picture = element.pictureRect;
  const DoublePoint center = centerOf(frame), way = turnPoint(centerOf(picture) - center, 90 * turns);
  picture = rectAround(center + way, picture.height, picture.width);
  frame = rectAround(center, frame.height, frame.width);
}

/// How the picture turns on the page when its file doesn't lie as `former` any more but as `upright`.
int turnsToFollow(const LayoutElement& element, const LayoutElement& former, const LayoutElement& upright,
                  bool hasTurnedPixels) {
  const int turnsOfFile = turnsOf(upright) - turnsOf(former);
  if (isMirrored(element) != isMirrored(former)) return -turnsOfFile;
  // What was turned here because the file lay on its side isn't turned twice. Its texts go on standing as
  // they were turned with it, and so tell how to turn it when the file lies on its side again.
  const int turnsToStand = turnsOf(upright) - turnsOf(element),
            turnsOfTexts = quarterTurnsOf(element.angle) - element.uprightTurns;
  if ((turnsToStand % 2 != 0) == hasTurnedPixels) return turnsToStand;
  const bool isTurnedHere = (turnsOfFile - turnsToStand) % 2 != 0;
  return !isTurnedHere && turnsOfTexts % 2 != 0 ? turnsToStand + turnsOfTexts : turnsOfFile;
}

void followOrientation(LayoutElement& element, const LayoutPicture& file) {
  const int present = file.fileOrientation, noted = std::exchange(element.fileOrientation, present);
  const bool hasTurnedPixels =
      !hasAspect(element.pictureRect, file.aspect()) && hasAspect(element.pictureRect, 1 / file.aspect());
  if ((noted == 0 || noted == present) && !hasTurnedPixels) return;
  LayoutElement former, upright;
  takeOrientation(former, orientationFromExifCode(noted == 0 ? present : noted));
  takeOrientation(upright, orientationFromExifCode(present));

  const int turns = turnsToFollow(element, former, upright, hasTurnedPixels);
  if (isMirrored(upright) != isMirrored(former)) {
    element.flipH = !element.flipH;
    element.pictureRect.x += 2 * (centerOf(element.frame) - centerOf(element.pictureRect)).x;
  }
  element.angle = normalizedAngle(element.angle + 90 * turns);
  element.uprightTurns = (element.uprightTurns + turns) & 3;
  // Nobody tells which way pixels were turned. Most that lay on their side are turned clockwise, and back.
  if (hasTurnedPixels) turnRects(element, turns % 2 != 0 ? -turns : file.aspect() < 1 ? 1 : -1);
}

/// Millimetres that nobody sees.
constexpr double unseen = 0.02;

bool fillsPage(const DoubleRect& place, const DoubleRect& area) {
  const DoublePoint way = centerOf(place) - centerOf(area);
  return std::max(std::abs(way.x), std::abs(way.y)) < unseen &&
         std::abs(std::min(area.width - place.width, area.height - place.height)) < unseen;
}

/// Where nothing else is in the way, a turned picture keeps its size and its top left corner. One that filled
/// its page or its cell does so again.
void placeTurned(const LayoutPage& page, LayoutElement& element, const DoubleRect& before,
                 const DoubleRect& area, bool turnsToFit) {
  DoubleRect now = standingFrame(element);
  if (std::abs(now.width - before.width) < unseen) return;
  const LayoutElement* cell = page.findById(element.partner);
  const DoubleRect turned{before.x, before.y, now.width, now.height},
      place = cell ? standingFrame(*cell) : before;
  const DoubleRect& picture = element.pictureRect;
  const double widerBy = (picture.width - picture.height) * (liesOnItsSide(element) ? -1 : 1);
  if (cell && turnsToFit && (place.width - place.height) * widerBy < 0) {
    element.angle = normalizedAngle(element.angle + 90);
    now = standingFrame(element);
  }
  const auto fitInto = [&](const DoubleRect& room) {
    scaleElement(element, std::min(room.width / now.width, room.height / now.height));
    offsetBy(element, centerOf(room) - centerOf(element.frame));
  };
  const auto isInTheWay = [&](const LayoutElement& other) {
    const DoubleRect taken = getRotatedBounds(other);
    return other.id != element.id && !other.isPictureCell() && intersectRectDouble(taken, turned).width > 0 &&
           intersectRectDouble(taken, before).width == 0;
  };
  if (!cell && fillsPage(before, area)) return fitInto(area);
  if (!cell && rectDoubleInside(turned, area) && std::ranges::none_of(page.elements, isInTheWay))
    return fitInto(turned);
  if (!element.isCropped()) return fitInto(place);
  const bool isOnSide = liesOnItsSide(element);
  setFrame(element, rectAround(centerOf(before), isOnSide ? before.height : before.width,
                               isOnSide ? before.width : before.height));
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

void followFile(Layout& layout, const Paper& paper, const LayoutPicture& file, bool turnsToFit) {
  for (LayoutPage& page : layout.pages) {
    for (LayoutElement& element : page.elements) {
      if (!element.isPicture() || element.path != file.path) continue;
      const DoubleRect before = standingFrame(element);
      followOrientation(element, file);
      placeTurned(page, element, before, paper.pageRect, turnsToFit);
      fitPictureToAspect(element, file.aspect());
    }
  }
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
