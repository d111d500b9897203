#pragma once

#include "settings/frames/frame_list.h"
#include "workbench/workbench.h"

/// Clone strokes belong to a frame as it lay when they were painted. When it has been moved, the user chooses
/// between the strokes and the new place.
class CloneGuard {
 public:
  explicit CloneGuard(Workbench& workbench) : workbench_(workbench) {}

  /// To be called whenever the frame has come to rest.
  void check();

 private:
  void forgetStrokes();
  void moveFrameBack(const DoubleRect& painted);

  Workbench& workbench_;
  /// Also the others: one press takes another frame and moves it.
  FrameList atRest_;
};
