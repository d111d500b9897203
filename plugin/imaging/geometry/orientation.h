#pragma once

#include <cstdint>

#include "platform/geometry.h"

/// How a picture is shown and delivered: turned clockwise by quarter turns first, then mirrored. Stored as it
/// stands.
struct PreviewOrientation {
  std::int32_t marker = 1;  ///< 1 in every valid record
  std::uint8_t flipX = 0;   ///< mirrored left-right
  std::uint8_t flipY = 0;   ///< mirrored top-bottom
  std::int16_t quarterTurns = 0;

  bool operator==(const PreviewOrientation&) const = default;
};
static_assert(sizeof(PreviewOrientation) == 8);

/// It answers false for bytes that no orientation has.
bool isValidOrientation(const PreviewOrientation& orientation);

constexpr bool isExifOrientation(int code) {
  return code >= 1 && code <= 8;
}
/// The orientation that shows a file's picture upright, by its EXIF orientation (1 to 8; others are upright).
PreviewOrientation orientationFromExifCode(int code);

// What the user's commands make of an orientation. At most one flip is set afterwards.
PreviewOrientation mirrorDisplayedPicture(PreviewOrientation orientation, bool leftRight);
PreviewOrientation turnDisplayedPicture(PreviewOrientation orientation, bool clockwise);

/// What becomes of `own` when it makes the turn or mirroring that has led from `before` to `after`.
PreviewOrientation followOrientation(const PreviewOrientation& own, const PreviewOrientation& before,
                                     const PreviewOrientation& after);

/// The steps that make up an orientation, applied in this order.
struct OrientationEntry {
  bool mirrorX = false, mirrorY = false;
  bool turn = false;              ///< one quarter turn clockwise
  bool reverseBandOrder = false;  ///< successive bands land from the far end of the output
  bool operator==(const OrientationEntry&) const = default;
};

OrientationEntry orientationEntry(int flipX, int flipY, int quarterTurns);
inline OrientationEntry orientationEntry(const PreviewOrientation& orientation) {
  return orientationEntry(orientation.flipX, orientation.flipY, orientation.quarterTurns);
}

// From the picture's coordinates to the displayed ones and back. `bounds` is always the picture's area before
// it is mirrored and turned; the displayed area has the same top left corner.
Rect orientRect(Rect rect, const Rect& bounds, const OrientationEntry& steps);
Rect unorientRect(Rect rect, const Rect& bounds, const OrientationEntry& steps);
Point unorientPoint(Point point, const Rect& bounds, const OrientationEntry& steps);

/// Exchanges width and height; the top left corner stays.
Rect swapRectExtent(const Rect& rect);
