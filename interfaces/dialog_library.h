#pragma once

#include <cstdint>
#include <functional>
#include <variant>

#include "interfaces/patch_layout.h"

// What all windows of the library `marld` share. Its exports are called on the interface thread, copy what
// they are given, and ignore messages to a window that doesn't exist. Its windows speak German.

constexpr std::int32_t marldVersion = 2;

/// The caller tells a window something. The list of a window's codes says which payload each has.
template <class Code, class... Payloads>
struct BridgeSignalMessage {
  Code code{};
  std::variant<std::monostate, Payloads...> payload = {};

  /// A payload of another type counts as an empty one.
  template <class Payload>
  Payload payloadAs() const {
    const Payload* found = std::get_if<Payload>(&payload);
    return found ? *found : Payload{};
  }
};

/// An entry of a `MarldItemTable` sends its own code in place of one of these.
enum class BridgeEvent : std::int32_t {
  process = 0,
  prescan = 1,
  quit = 2,
  standardMode = 3,
  firstUnit = 7,
  secondUnit = 8,
  scale = 9,
  initialised = 10,
  activated = 11,
  deactivated = 12,
  created = 13,
  // These are the printer wizard's.
  startMeasuring = 15,
  startPrescan = 16,
  guideMovie = 18
};

/// A window tells the caller what the user has done.
struct BridgeCallbackMessage {
  BridgeEvent code{};
  double scale = 0;          ///< The scale is given in percent.
  PatchLayout patches = {};  ///< They are to be measured.
};

/// A callback runs inside the window's own event, so it queues whatever calls the library again. An empty one
/// drops the events.
using BridgeCallback = std::function<void(const BridgeCallbackMessage&)>;

/// `getVersion`: a library is used only when it answers `marldVersion`.
using GetVersionExport = std::int32_t();
/// `createApplication` makes the library ready for windows. It answers 0, or -1 when the process has no
/// application object.
using CreateApplicationExport = std::int32_t();
/// `quitApplication` deletes the library's windows, and leaves the application object alone.
using QuitApplicationExport = void();
