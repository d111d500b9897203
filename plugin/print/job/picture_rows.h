#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "pipeline/source/read_area.h"
#include "platform/progress.h"
#include "print/job/print_job.h"

/// The orders of layouts and contact sheets: the file as it is, a camera file as developed, in RGB and
/// without automatic, filter or film.
PictureOrders plainPictureOrders(const RunSettings& settings, const WorkingSpace& workingSpace);

struct PictureRows {
  Rows rows;              ///< Those of a plain order are RGB in 16 bits, in the file's own orientation.
  CblIcmProfile profile;  ///< This describes them and is always valid.
  /// The rows cover this part of the picture, whose sides are 1. It is the part that was asked for, widened
  /// to whole pixels of the file.
  DoubleRect part;
};

/// Sends `part` of a plain order's picture, whose sides are 1, down the road at a size that gives the whole
/// picture `width` x `height` pixels. The screen and the print both get their pixels here.
PictureRows preparePictureRows(RunOrder order, const DoubleRect& part, double width, double height,
                               const CblIcmProfile& defaultProfile, Progress& progress,
                               AreaQuality quality = AreaQuality::preview);

/// The same for any order, whose frame keeps its pixels and is scaled behind the run. `part` counts in the
/// frame as it is delivered.
PictureRows prepareFrameRows(const RunOrder& order, const DoubleRect& part, double width, double height,
                             Progress& progress);

/// The profile that describes the samples of a plain order's file.
CblIcmProfile sourceProfileOf(const RunOrder& order, const CblIcmProfile& defaultProfile);
