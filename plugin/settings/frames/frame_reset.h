#pragma once

#include "settings/frame_settings.h"

struct PreferencesRecord;

/// Gives the frame the user's default tones, colour corrections and image settings. Its geometry, mode,
/// resolution, filter, film, retouching and name stay.
void resetFrameSettings(FrameSettings& frame, const PreferencesRecord& preferences);
