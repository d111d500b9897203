#pragma once

#include "colorcorrection/frame_corrections.h"
#include "colorcorrection/mask_shapes.h"
#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

// The steps of the road that look at a pixel's neighbours. One that the frame doesn't ask for hands its rows
// on.

/// Adaptive contrast. It takes all rows within this call.
Rows liftShadows(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress);

/// `first` is where the first pixel of the rows lies in the grid of `masks`.
Rows removeRedEyes(Rows rows, const RunOrder& order, const MaskPlacement& masks, Point first);

/// The corrections of a colour frame, with `sharpen` at its place between them if `sharpens`.
Rows correctColors(Rows rows, const RunOrder& order, std::shared_ptr<const FrameCorrections> corrections,
                   Point first, bool sharpens);

/// Unsharp mask or grain removal.
Rows sharpen(Rows rows, const RunOrder& order);
