#pragma once

#include "autodetect/finder/frame_search.h"
#include "autodetect/image_automatic.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"

/// A small preview of just the order's frame with its corrections, for measuring. It gives nothing for a
/// frame beside the picture. Throws `WorkFailed` or `WorkCancelled`.
PreviewPictures renderHiddenPreview(const RunOrder& order, Progress& progress);

/// What a grey frame makes of a colour of the uncorrected preview.
GreyValue16 greyValueOf(const RunOrder& order);

/// The order's frame after the image automatic. `pictures` needs `uncorrected` only to save time. A negative
/// is measured as the positive that it gives. Throws `WorkFailed`.
FrameSettings applyImageAutomatic(RunOrder order, const PreviewPictures& pictures,
                                  const UserMotifs& userMotifs, const AutomaticCall& call = {});

/// What the frame finder searches of a loaded preview.
SearchedPreview searchedPreviewOf(RunOrder order, const PreviewPictures& pictures);

/// What is done to a frame before it is delivered.
struct AutomaticSteps {
  bool imageAutomatic = false, findFrame = false;

  bool hasAny() const { return imageAutomatic || findFrame; }
};

/// Runs that nobody watches use this. It gives the order's frame, moved onto the largest picture inside it
/// and corrected, by a small preview of its own. Reads nothing without a step. Throws `WorkFailed` or
/// `WorkCancelled`.
FrameSettings detectFramesAutomatically(RunOrder order, AutomaticSteps steps, const UserMotifs& userMotifs,
                                        Progress& progress);
