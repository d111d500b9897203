/*
 * Works out where the caption and note of a picture, or a free text, stand around or in the
 * element's frame. Callers first ask lineRoomOf how long lines may be, lay out the text, and then
 * pass its length and depth to textBoxOf. Both derive the turn from quarterTurnsOf, so they agree
 * on which side of the box the lines run along.
 */
#include "print/page/text_box.h"

#include <algorithm>

namespace {

/// A picture at the edge of the paper leaves no room, and its caption must still get lines.
constexpr double shortestLine = 10;

bool standsBeside(const PageText& text) {
  return text.placement == TextPlacement::left || text.placement == TextPlacement::right;
}

// The result is negative when the frame reaches beyond the area on that side.
double roomOutside(const DoubleRect& frame, TextPlacement side, const DoubleRect& area) {
  switch (side) {
    case TextPlacement::left:
      return frame.x - area.x;
    case TextPlacement::right:
      return area.x + area.width - frame.x - frame.width;
    case TextPlacement::above:
      return frame.y - area.y;
    case TextPlacement::below:
      break;
  }
  return area.y + area.height - frame.y - frame.height;
}

/// A caption stands outside the borders too.
double gapOf(const PageElement& element, TextRole role) {
  return textGap + (role == TextRole::note ? 0 : borderReachOf(element));
}

DoubleRect freeTextBox(const DoubleRect& frame) {
  // The quarter leaves tiny frames at least half of each side: a frame 2 wide and high gets an
  // inset of 0.5 and a box of 1.
  const double inset = std::min({freeTextInset, frame.width / 4, frame.height / 4});
  return {frame.x + inset, frame.y + inset, frame.width - 2 * inset, frame.height - 2 * inset};
}

}  // namespace

int quarterTurnsOf(const PageElement& element, TextRole role) {
  const PageText& text = textOf(element, role);
  // Mirroring both ways equals half a turn, and a single mirror changes nothing here. The mask
  // wraps the sum: 3 + 2 gives 1.
  return element.picture ? (text.quarterTurns + (text.flipH && text.flipV ? 2 : 0)) & 3 : 0;
}

LineRoom lineRoomOf(const PageElement& element, TextRole role, const Paper& paper) {
  if (!element.picture) return {freeTextBox(element.frame).width};
  const PageText& text = textOf(element, role);
  const bool isTurned = quarterTurnsOf(element, role) % 2 != 0;
  const double alongFrame = isTurned ? element.frame.height : element.frame.width;
  // True when lines run parallel to the edge they stand at: upright above or below, or turned at
  // the left or right. They get that edge's full length.
  if (standsBeside(text) == isTurned) return {alongFrame};
  if (role == TextRole::note) return {alongFrame, true};
  // Here the lines of a caption run away from the picture, towards the end of the printable area.
  return {std::max(roomOutside(element.frame, text.placement, paper.printable) - gapOf(element, role),
                   shortestLine),
          true};
}

DoubleRect textBoxOf(const PageElement& element, TextRole role, double length, double depth) {
  const DoubleRect& frame = element.frame;
  if (!element.picture) return freeTextBox(frame);
  const bool isTurned = quarterTurnsOf(element, role) % 2 != 0, isInside = role == TextRole::note;
  // A turned text swaps its sides: the length of its lines becomes the height of the box.
  const double width = isTurned ? depth : length, height = isTurned ? length : depth;
  const double gap = gapOf(element, role);
  // Lines along the edge are as long as it is, and their own alignment places them. Others are centred on it.
  DoubleRect box{frame.x + (frame.width - width) / 2, frame.y + (frame.height - height) / 2, width, height};
  // A caption lies wholly outside the edge. The box of a note starts `gap` beyond the edge and
  // reaches inwards: at a bottom edge of 160, a note 4 deep spans 156.5 to 160.5.
  switch (textOf(element, role).placement) {
    case TextPlacement::left:
      box.x = frame.x - gap - (isInside ? 0 : width);
      break;
    case TextPlacement::right:
      box.x = frame.x + frame.width + gap - (isInside ? width : 0);
      break;
    case TextPlacement::above:
      box.y = frame.y - gap - (isInside ? 0 : height);
      break;
    case TextPlacement::below:
      box.y = frame.y + frame.height + gap - (isInside ? height : 0);
      break;
  }
  return box;
}
