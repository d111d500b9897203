#pragma once

#include "settings/frame_settings.h"

/// Notes in the frame which corrections do something, for the tool buttons to show. `plain` is a frame with
/// the user's defaults.
void updateFrameChangeFlags(FrameSettings& frame, const FrameSettings& plain);
