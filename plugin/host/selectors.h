#pragma once

#include <functional>

#include "host/entry_point.h"

class Session;

/// Lets the user work on the session. It is true when the current frame, or all of a batch, are to go to the
/// host.
using MainWindowSlot = std::function<bool(Session& session)>;

/// What Brightlane does at each call of the host.
SelectorHandlers acquireHandlers(MainWindowSlot runMainWindow);
