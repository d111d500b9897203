#pragma once

#include "print/layout/layout.h"

// What the pointer finds on a page, and what dragging it does. `point` is the length of one point of the
// screen in millimetres.

enum class FrameHandle {
  none,
  topLeft,
  top,
  topRight,
  right,
  bottomRight,
  bottom,
  bottomLeft,
  left,
  body,
  rotation
};

/// The rotation handle stands so many points to the right of the frame.
constexpr double rotationHandleDistance = 20;

/// The direction from the unturned frame's centre to a handle, with -1, 0 or 1 on each axis.
DoublePoint handleDirection(FrameHandle handle);

/// Only a selected element has a rotation handle.
FrameHandle hitTestHandles(const LayoutElement& element, DoublePoint place, double point);

struct ElementHit {
  ElementId id = 0;
  FrameHandle handle = FrameHandle::none;
  bool operator==(const ElementHit&) const = default;
};
/// The topmost element of the current page that shows. A rotation handle wins even under another element.
ElementHit hitTestElement(const Layout& layout, DoublePoint place, double point);
/// The topmost picture cell that shows; 0 when there is none.
ElementId hitTestCell(const Layout& layout, DoublePoint place);

struct HandleKeys {
  bool shift = false;  ///< sizes about the centre and within the sheet, or turns in steps of 45 degrees
  bool alt = false;    ///< crops where it would scale, and scales where it would crop
};
/// What `start` becomes while its handle is at `place`. A frame of less than 10 points is `start` again.
LayoutElement dragHandle(const LayoutElement& start, FrameHandle handle, DoublePoint place, HandleKeys keys,
                         const Paper& paper, double point);
/// Moves the picture behind its frame by a way on the page, as far as it still covers the frame.
LayoutElement dragImageInFrame(const LayoutElement& start, DoublePoint way);
