#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "retouch/defect_removal.h"
#include "settings/frames/output_size.h"

/// The order for all steps up to retouching. A retouched frame goes through them with the pixels of
/// the file: in a small picture, a clone brush would have too few to cover a speck.
RunOrder orderUpToRetouching(RunOrder order);

/// Removes dust and scratches from the frame's area as it lies in the file, when the frame asks for it. A
/// frame that keeps its infrared channel keeps its dust too.
Rows removeDustAndScratches(Rows rows, const RunOrder& order, const FrameGeometry& geometry,
                            Progress& progress);

/// The dialog needs this, since it cleans its details itself. The frame of `order` doesn't matter.
DustRoad dustRoadOf(const RunOrder& order);
