#pragma once

#include <functional>

#include "imaging/bitmap.h"
#include "imaging/row_source.h"
#include "pipeline/run_order.h"

/// Who wants to see the picture grow while a run makes it.
struct ProgressPicture {
  /// Gets a small picture, turned as the frame is and transparent where nothing has come yet, on a thread of
  /// the run.
  std::function<void(const Bitmap& picture)> show = {};
  int width = 240, height = 180;  ///< of the area in which it is shown
};

/// Hands on red, green and blue or grey rows, whose samples have `gamma`, and shows them on the way.
Rows showArrivingRows(Rows rows, const RunOrder& order, double gamma, const ProgressPicture& picture);
