#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "retouch/defect_removal.h"
#include "settings/frames/output_size.h"

/// Removes dust and scratches from the frame's area as it lies in the file, when the frame asks for it. A
/// frame that keeps its infrared channel keeps its dust too.
Rows removeDustAndScratches(Rows rows, const RunOrder& order, const FrameGeometry& geometry,
                            Progress& progress);

/// What the frame asks of the engine, for the pixels of that area. Like all masks, those of the layers lie on
/// the whole picture. A layer whose mask is gone is left out.
DefectRemovalOrder defectRemovalOrderOf(const RunOrder& order, const FrameGeometry& geometry);
