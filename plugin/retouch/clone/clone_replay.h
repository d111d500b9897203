#pragma once

#include <functional>
#include <string>

#include "imaging/row_source.h"
#include "platform/progress.h"
#include "retouch/clone/clone_record.h"

/// Where some rows lie among the pixels of the whole picture, which is neither turned nor mirrored.
struct CloneCanvas {
  DoublePoint scale;  ///< pixels for an inch
  Rect picture, rows;
  /// Other pixels of the picture in the format of the rows: for rows that are only a part of the frame, and
  /// whose strokes copy from elsewhere.
  std::function<Rows(const Rect& pixels)> readElsewhere;
  std::string scratchFolder = {};
};

/// The rows with the strokes painted. All work is done in this call, and only the pixels that the strokes
/// touch take memory. Throws `WorkFailed` or `WorkCancelled`.
Rows replayPixelCloningOnImage(Rows rows, const CloneRecord& record, const CloneCanvas& canvas,
                               Progress& progress);
