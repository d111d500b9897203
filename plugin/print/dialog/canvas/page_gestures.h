#pragma once

#include <Qt>
#include <functional>
#include <optional>

#include "print/dialog/layout_editor.h"
#include "print/layout/handles.h"

struct PagePointer {
  DoublePoint place = {};  ///< on the sheet, in millimetres
  DoublePoint shown = {};  ///< the same, or else the nearest place that the canvas shows
  double point = 1;        ///< the millimetres of one point of the screen
  Qt::KeyboardModifiers keys = {};
  bool isOnCanvas = true;
  bool snaps = true;
  std::optional<int> pageNumber = {};  ///< The pointer is over the number of this other page.
};

/// What the left button does from its press to its release. Each function gets the layout as it was at the
/// press, so nothing adds up, and Escape has nothing to take back but that.
struct PageGesture {
  using Step = std::function<void(Layout& layout, const PagePointer& pointer)>;

  Step drag = {};
  Step drop = {};   ///< It takes the place of `drag` at the release.
  Step click = {};  ///< The button is released where it was pressed.
  /// The canvas shows a rubber band from here to the pointer.
  std::optional<DoublePoint> bandStart = {};
  bool reachesOtherPages = false;
};

/// The gesture that a press on the page begins. It selects what was pressed, as far as that is decided
/// already. `boundsOf` gives what an element takes with its caption.
PageGesture beginPageGesture(LayoutEditor& editor, const PagePointer& press, ElementHit hit,
                             const std::function<DoubleRect(const LayoutElement&)>& boundsOf);
/// Drags a new guide out of a ruler.
PageGesture newGuideGesture(bool isHorizontal);

/// Shift moves a cropped picture behind its frame.
bool movesPictureInFrame(const LayoutElement& element, FrameHandle handle, Qt::KeyboardModifiers keys);
DoubleRect rectBetween(DoublePoint a, DoublePoint b);
