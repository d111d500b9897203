#pragma once

#include <cstdint>
#include <memory>

#include "host/host_delivery.h"
#include "interfaces/acquire.h"
#include "session/session.h"
#include "settings/frame_settings.h"

/// The part of the plug-in's state that the host keeps between its calls, and that may come back in a later
/// run of the program: plain values, never an address or a handle.
struct KeptState {
  FrameSettings deliveryFrame;
};

/// What the plug-in knows from the start of an acquisition to its end.
struct Acquisition {
  AcquireRecord* record = nullptr;  ///< the host's, for the time of its call
  std::int16_t result = acquireDone;
  /// It holds from `prepare` to `finish`: the host has begun anew, and isn't just back for another round.
  bool isPrepared = false;
  KeptState kept;
  bool deliversBatch = false, reopens = true;  ///< the user's choices when the delivery began
  std::unique_ptr<Session> session;            ///< its stores are open during `start` only
  std::unique_ptr<HostDelivery> delivery;
};

Acquisition& acquisition();
