#pragma once

#include <functional>

#include "host/acquisition.h"

/// What answers the host's calls. An operation that is missing does nothing; they report through
/// `acquisition().result`.
struct SelectorHandlers {
  std::function<void()> about = {};
  std::function<void()> prepare = {};
  std::function<void()> start = {};  ///< runs the whole dialogue with the user
  std::function<void()> proceed = {};
  std::function<void()> finish = {};
  std::function<void()> finalize = {};
  /// Releases what an acquisition has built; also called when there is nothing to release.
  std::function<void()> endSession = {};
};
void setSelectorHandlers(SelectorHandlers handlers);

/// One call of the host: takes the kept state back, lets the handler work, and gives the state to the host
/// again.
void handleHostCall(std::int16_t selector, AcquireRecord* record, void** data, std::int16_t* result);
