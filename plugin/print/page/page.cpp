#include "print/page/page.h"

#include <algorithm>
#include <utility>

VisiblePart visiblePartOf(const PagePicture& picture, const DoubleRect& frame) {
  VisiblePart part{picture.rect.width, picture.rect.height, intersectRectDouble(picture.rect, frame)};
  if (part.isEmpty()) return {};
  DoubleRect& rect = part.rect;
  rect.x -= picture.rect.x;
  rect.y -= picture.rect.y;
  if (picture.orientation.flipX) rect.x = part.width - rect.x - rect.width;
  if (picture.orientation.flipY) rect.y = part.height - rect.y - rect.height;
  for (int turn = 0; turn < (picture.orientation.quarterTurns & 3); ++turn) {
    rect = {rect.y, part.width - rect.x - rect.width, rect.height, rect.width};
    std::swap(part.width, part.height);
  }
  return part;
}

double borderReachOf(const PageElement& element) {
  double reach = 0;
  for (const PageBorder& border : element.borders)
    reach = std::max(reach, border.distance + border.width / 2);
  return reach;
}

void moveQuarterTurnIntoPicture(PageElement& element) {
  const double centerX = element.frame.x + element.frame.width / 2,
               centerY = element.frame.y + element.frame.height / 2;
  for (DoubleRect* rect : {&element.frame, &element.picture->rect})
    *rect = {centerX + centerY - rect->y - rect->height, centerY + rect->x - centerX, rect->height,
             rect->width};
  PreviewOrientation& orientation = element.picture->orientation;
  std::swap(orientation.flipX, orientation.flipY);
  orientation.quarterTurns = std::int16_t((orientation.quarterTurns + 1) & 3);
  element.angle -= 90;
}
