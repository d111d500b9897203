#include "print/layout/frame_geometry.h"

#include <algorithm>
#include <cmath>

namespace {

double coveringFactor(const DoubleRect& picture, const DoubleRect& frame) {
  return std::max(frame.width / picture.width, frame.height / picture.height);
}

void partnerFollows(LayoutElement& partner, const LayoutElement& before, const LayoutElement& after) {
  double alongX = after.frame.width / before.frame.width, alongY = after.frame.height / before.frame.height;
  const DoublePoint offset = turnPoint(centerOf(partner.frame) - centerOf(before.frame), -before.angle);
  const DoublePoint center =
      centerOf(after.frame) + turnPoint({offset.x * alongX, offset.y * alongY}, after.angle);
  if (quarterTurnsOf(partner.angle - before.angle) % 2 == 1) std::swap(alongX, alongY);
  setFrame(partner, rectAround(center, std::max(partner.frame.width * alongX, smallestFrameSide),
                               std::max(partner.frame.height * alongY, smallestFrameSide)));
  partner.angle = normalizedAngle(partner.angle + after.angle - before.angle);
}

}  // namespace

DoubleRect unitedRect(const DoubleRect& a, const DoubleRect& b) {
  const double x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

double normalizedAngle(double angle) {
  const double rest = std::fmod(angle, 360);
  return rest >= 0 ? rest : std::fmod(rest + 360, 360);
}

int quarterTurnsOf(double angle) {
  return static_cast<int>(std::lround(normalizedAngle(angle) / 90)) % 4;
}

bool liesOnItsSide(const LayoutElement& element) {
  return quarterTurnsOf(element.angle) % 2 == 1;
}

DoublePoint turnPoint(DoublePoint point, double angle, DoublePoint center) {
  if (std::fmod(angle, 90) != 0) return rotatePointAbout(point, degreesToRadians(angle), center);
  const int turns = quarterTurnsOf(angle);
  if (turns == 0) return point;
  DoublePoint offset = point - center;
  for (int turn = 0; turn < turns; ++turn) offset = {-offset.y, offset.x};
  return center + offset;
}

DoublePoint toFrameAxes(const LayoutElement& element, DoublePoint point) {
  return turnPoint(point, -element.angle, centerOf(element.frame));
}

DoubleRect getRotatedBounds(const LayoutElement& element) {
  if (element.angle == 0) return element.frame;
  const DoublePoint across = turnPoint({element.frame.width, 0}, element.angle);
  const DoublePoint down = turnPoint({0, element.frame.height}, element.angle);
  return rectAround(centerOf(element.frame), std::abs(across.x) + std::abs(down.x),
                    std::abs(across.y) + std::abs(down.y));
}

DoubleRect standingFrame(const LayoutElement& element) {
  const DoubleRect& frame = element.frame;
  return liesOnItsSide(element) ? rectAround(centerOf(frame), frame.height, frame.width) : frame;
}

DoubleRect fitAspectInRect(const DoubleRect& rect, double aspect) {
  return rectAround(centerOf(rect), std::max(rect.width, rect.height * aspect),
                    std::max(rect.height, rect.width / aspect));
}

DoubleRect coverFrame(const DoubleRect& picture, const DoubleRect& frame) {
  const double factor = std::max(coveringFactor(picture, frame), 1.0);
  const double width = picture.width * factor, height = picture.height * factor;
  return {std::min(std::max(picture.x, frame.x + frame.width - width), frame.x),
          std::min(std::max(picture.y, frame.y + frame.height - height), frame.y), width, height};
}

DoubleRect mapImageRect(const DoubleRect& oldFrame, const DoubleRect& picture, const DoubleRect& newFrame) {
  const double factor = coveringFactor(picture, newFrame) / coveringFactor(picture, oldFrame);
  const DoublePoint center = centerOf(newFrame) + factor * (centerOf(picture) - centerOf(oldFrame));
  return coverFrame(rectAround(center, picture.width * factor, picture.height * factor), newFrame);
}

void offsetBy(LayoutElement& element, DoublePoint offset) {
  element.frame = movedBy(element.frame, offset);
  element.pictureRect = movedBy(element.pictureRect, offset);
}

void setFrame(LayoutElement& element, const DoubleRect& frame) {
  element.pictureRect = element.isPicture() ? mapImageRect(element.frame, element.pictureRect, frame) : frame;
  element.frame = frame;
}

void scaleElement(LayoutElement& element, double factor) {
  const DoubleRect& frame = element.frame;
  factor = std::max(factor, smallestFrameSide / std::min(frame.width, frame.height));
  setFrame(element, rectAround(centerOf(frame), frame.width * factor, frame.height * factor));
}

bool hasAspect(const DoubleRect& picture, double aspect) {
  constexpr double tolerance = 0.01;
  return std::abs(picture.height * aspect / picture.width - 1) < tolerance;
}

void fitPictureToAspect(LayoutElement& element, double aspect) {
  DoubleRect& picture = element.pictureRect;
  if (hasAspect(picture, aspect)) return;
  const DoubleRect& frame = element.frame;
  if (!element.isCropped()) {
    const double width = std::min(frame.width, frame.height * aspect);
    element.frame = picture = rectAround(centerOf(frame), width, width / aspect);
    return scaleElement(element, 1);
  }
  const double enlargement = coveringFactor(picture, frame);
  const DoubleRect filling = fitAspectInRect(frame, aspect);
  const double width = filling.width / enlargement, height = filling.height / enlargement;
  const DoublePoint way = centerOf(picture) - centerOf(frame);
  picture = coverFrame(rectAround(centerOf(frame) + DoublePoint{way.x / picture.width * width,
                                                                way.y / picture.height * height},
                                  width, height),
                       frame);
}

void changeWithPartner(LayoutPage& page, const LayoutElement& changed) {
  LayoutElement& element = *page.findById(changed.id);
  const bool hasMoved = element.frame != changed.frame || element.angle != changed.angle;
  if (LayoutElement* partner = page.linkedElement(element); partner && hasMoved) {
    partnerFollows(*partner, element, changed);
  }
  element = changed;
}
