/*
 * Converts between the two forms of an orientation and moves rectangles and points by them in
 * whole pixels. A `PreviewOrientation` turns first and mirrors last; an `OrientationEntry` mirrors
 * first and turns last, so `orientationEntry` looks its steps up in a table. `orientRect` applies
 * these steps and `unorientRect` undoes them in reverse. The commands and `followOrientation` work
 * on the orientation itself, where two flips equal half a turn, so one view can be written in two
 * ways.
 */
#include "imaging/geometry/orientation.h"

#include <array>

namespace {

// Index: 8 for flipX, 4 for flipY, and the quarter turns.
constexpr std::array<OrientationEntry, 16> orientationTable{{
    {false, false, false, false},
    {false, false, true, true},
    {true, true, false, true},
    {true, true, true, false},
    {false, true, false, true},
    {true, false, true, true},
    {true, false, false, false},
    {false, true, true, false},
    {true, false, false, false},
    {false, true, true, false},
    {false, true, false, true},
    {true, false, true, true},
    {true, true, false, true},
    {true, true, true, false},
    {false, false, false, false},
    {false, false, true, true},
}};

// Both flips with 3 turns become no flip with (3 + 2) % 4 = 1 turn.
PreviewOrientation withOneFlipAtMost(PreviewOrientation orientation) {
  if (orientation.flipX && orientation.flipY) {
    orientation.flipX = orientation.flipY = 0;
    orientation.quarterTurns = (orientation.quarterTurns + 2) % 4;
  }
  return orientation;
}

}  // namespace

bool isValidOrientation(const PreviewOrientation& orientation) {
  return orientation.marker == 1 && orientation.flipX <= 1 && orientation.flipY <= 1 &&
         orientation.quarterTurns >= 0 && orientation.quarterTurns <= 3;
}

PreviewOrientation orientationFromExifCode(int code) {
  switch (code) {
    case 2:
      return {1, 1, 0, 0};
    // Half a turn is written as two flips here; code 8 adds a quarter turn to them and so amounts
    // to three.
    case 3:
      return {1, 1, 1, 0};
    case 4:
      return {1, 0, 1, 0};
    case 5:
      return {1, 1, 0, 1};
    case 6:
      return {1, 0, 0, 1};
    case 7:
      return {1, 0, 1, 1};
    case 8:
      return {1, 1, 1, 1};
    default:
      return {};
  }
}

// Mirroring is an orientation's last step, so a further one just toggles its flip.
PreviewOrientation mirrorDisplayedPicture(PreviewOrientation orientation, bool leftRight) {
  (leftRight ? orientation.flipX : orientation.flipY) ^= 1;
  return withOneFlipAtMost(orientation);
}

PreviewOrientation turnDisplayedPicture(PreviewOrientation orientation, bool clockwise) {
  // The mirroring comes last, so one flip makes the earlier turn look reversed.
  const bool asSeen = orientation.flipX == orientation.flipY;
  // Adding 3 is a turn back that keeps the sum from going negative: `flipX` with no turns, turned
  // clockwise, gets 3.
  orientation.quarterTurns = (orientation.quarterTurns + (clockwise == asSeen ? 1 : 3)) % 4;
  return withOneFlipAtMost(orientation);
}

OrientationEntry orientationEntry(int flipX, int flipY, int quarterTurns) {
  // The mask keeps the index inside the table: -1 turns count as 3.
  return orientationTable[std::size_t((flipX != 0 ? 8 : 0) + (flipY != 0 ? 4 : 0) + (quarterTurns & 3))];
}

Rect orientRect(Rect rect, const Rect& bounds, const OrientationEntry& steps) {
  if (steps.mirrorX) rect = offsetRect(rect, bounds.left + bounds.right - rect.left - rect.right, 0);
  if (steps.mirrorY) rect = offsetRect(rect, 0, bounds.top + bounds.bottom - rect.top - rect.bottom);
  if (!steps.turn) return rect;
  // The bottom edge becomes the left one. In bounds {10, 20, 13, 22}, {11, 20, 13, 21} gets left
  // 10 + 22 - 21 = 11 and top 20 + 11 - 10 = 21.
  const int left = bounds.left + bounds.bottom - rect.bottom, top = bounds.top + rect.left - bounds.left;
  return {left, top, left + rectHeight(rect), top + rectWidth(rect)};
}

Rect unorientRect(Rect rect, const Rect& bounds, const OrientationEntry& steps) {
  // The turn came last, so it is undone first; a mirroring is its own inverse.
  if (steps.turn) {
    const int left = bounds.left + rect.top - bounds.top;
    const int top = bounds.top + bounds.left + rectHeight(bounds) - rect.right;
    rect = {left, top, left + rectHeight(rect), top + rectWidth(rect)};
  }
  return orientRect(rect, bounds, {steps.mirrorX, steps.mirrorY, false, false});
}

Point unorientPoint(Point point, const Rect& bounds, const OrientationEntry& steps) {
  // Mirroring exchanges edges, so the pixel needs its width: x = 10 in 10 to 13 becomes 12, where
  // an empty rectangle would end at 13.
  const Rect pixel = unorientRect({point.x, point.y, point.x + 1, point.y + 1}, bounds, steps);
  return {pixel.left, pixel.top};
}

Rect swapRectExtent(const Rect& rect) {
  return {rect.left, rect.top, rect.left + rectHeight(rect), rect.top + rectWidth(rect)};
}

PreviewOrientation followOrientation(const PreviewOrientation& own, const PreviewOrientation& before,
                                     const PreviewOrientation& after) {
  if (own == before) return after;
  // Mirroring top and bottom is half a turn and mirroring left and right; a mirror reverses later turns.
  const auto mirrors = [](const PreviewOrientation& one) { return one.flipX != one.flipY; };
  const auto turns = [](const PreviewOrientation& one) { return one.quarterTurns + 2 * one.flipY; };
  const bool differsByMirror = mirrors(own) != mirrors(before);
  // Own `flipX` without turns, following a change from 0 to 1 turn, gets -1, which the mask below
  // makes 3.
  const int turned = turns(own) + (differsByMirror ? -1 : 1) * (turns(after) - turns(before));
  const bool isMirrored = differsByMirror != mirrors(after);
  // A top-bottom flip already counts as two turns in `turned`; the 2 added below cancels them
  // modulo 4.
  const bool flipsY = isMirrored && (mirrors(after) ? after.flipY : own.flipY);
  return {.flipX = isMirrored && !flipsY,
          .flipY = flipsY,
          .quarterTurns = std::int16_t((turned + 2 * flipsY) & 3)};
}
