#pragma once

#include <memory>

#include "colorcorrection/frame_corrections.h"
#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

// The road from a frame's tones to its finished colours, in this order. The preview sends its own pixels the
// same way, so a correction that joins one of these shows there too.

Rows reduceToGrey(Rows rows, const RunOrder& order);

/// The corrections that look at more than a pixel's neighbours. They get the frame's area as it lies in the
/// file, in the frame's depth, as red, green and blue or as grey.
Rows correctWholePicture(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress);

/// `corrections` are those of a colour frame, with their masks placed on `geometry.picture`.
Rows correctAndSharpen(Rows rows, const RunOrder& order, const FrameGeometry& geometry,
                       std::shared_ptr<const FrameCorrections> corrections);
