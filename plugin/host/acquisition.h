#pragma once

#include <cstdint>

#include "interfaces/acquire.h"
#include "settings/frame_settings.h"

/// The part of the plug-in's state that the host keeps between its calls, and that may come back in a later
/// run of the program: plain values, never an address or a handle.
struct KeptState {
  std::int16_t sourceFamily = 0, sourceNumber = 0;
  double zoomX = 0, zoomY = 0;  ///< top left corner of the zoomed part, in inches
  FrameSettings deliveryFrame;
};

/// What the plug-in knows from the start of an acquisition to its end.
struct Acquisition {
  AcquireRecord* record = nullptr;  ///< the host's, for the time of its call
  std::int16_t result = acquireDone;
  /// The host is to call start again, for a further image.
  bool acquireAgain = false;
  KeptState kept;
};

Acquisition& acquisition();
