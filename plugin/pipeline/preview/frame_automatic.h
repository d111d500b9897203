#pragma once

#include "autodetect/image_automatic.h"
#include "pipeline/run_order.h"

/// The order's frame after the image automatic. `pictures` needs `uncorrected` only to save time. A negative
/// is measured as the positive that it gives. Throws `WorkFailed`.
FrameSettings applyImageAutomatic(RunOrder order, const PreviewPictures& pictures,
                                  const UserMotifs& userMotifs, const AutomaticCall& call = {});
