#pragma once

/// What stays as it is while the user drags the edge of a frame.
struct SizeLocks {
  bool width = false, height = false;  ///< of the output, along `scaleX` and `scaleY`
  bool equalScales = false;
  double smallestScale = 1, largestScale = 10000;  ///< percent
};
