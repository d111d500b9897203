#pragma once

#include "settings/frame_settings.h"

/// What the tones of one channel do beyond the defaults.
struct ToneChanges {
  bool curve = false;   ///< a tone curve that the user can tell from the straight line
  bool levels = false;  ///< shadow, highlight or an output range
  bool global = false;  ///< the global correction
};
/// `plain` is a frame with the user's defaults.
ToneChanges toneChangesOf(const FrameSettings& frame, int channel, const FrameSettings& plain);
