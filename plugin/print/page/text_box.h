#pragma once

#include "print/page/page.h"

// Where the texts of an element stand, before the element's angle is applied.

enum class TextRole { caption, note };

constexpr double textGap = 0.5, freeTextInset = 1;

inline const PageText& textOf(const PageElement& element, TextRole role) {
  return role == TextRole::note ? element.note : element.caption;
}

/// Clockwise, 0 to 3. A free text turns only with its element.
int quarterTurnsOf(const PageElement& element, TextRole role);

/// How long the lines of a text may be.
struct LineRoom {
  double length = 0;
  /// The lines run away from the picture, so the box is only as long as the longest of them.
  bool shrinks = false;
};
LineRoom lineRoomOf(const PageElement& element, TextRole role, const Paper& paper);

/// The box of a text whose lines are `length` long and together `depth` deep. The box of a free text is its
/// frame without the inset, whatever the text needs.
DoubleRect textBoxOf(const PageElement& element, TextRole role, double length, double depth);
