#pragma once

#include <optional>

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
  std::optional<FrameSettings> atRest_;  ///< the last frame that lay where its strokes are
};
