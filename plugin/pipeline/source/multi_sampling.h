#pragma once

#include <functional>

#include "imaging/row_source.h"
#include "settings/device_description.h"

/// Reads the frame as often as it asks and its source offers, and makes one picture of the passes: the mean
/// of equal ones, or for several exposures the longest that isn't clipped. `readPass` gives 16-bit rows; the
/// k-th pass of a frame with several exposures is exposed k times as long as the first.
Rows readPasses(const FrameSettings& frame, const DeviceDescription& device,
                const std::function<Rows()>& readPass);
