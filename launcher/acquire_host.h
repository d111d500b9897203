#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "interfaces/acquire.h"

/// What the host needs of a person.
struct HostDialogs {
  /// Asks for the file of a picture and gives its path; nothing when the user cancels.
  std::function<std::optional<std::string>(const std::string& proposedName)> askForFileName;
  std::function<void(const std::string& message)> showError;
};

struct HostOptions {
  std::uintptr_t window = 0;   ///< native handle of the owner of the module's windows; 0 for none
  bool serviceDialog = false;  ///< ask the module for its service dialog
  std::string picture = {};    ///< the file that it is to begin with
};

/// Runs a module from its first call to its last: prepare, then start, continue and finish for every picture,
/// and finalize. Each picture goes into a file. Failures are shown to the user.
void runHostLoop(AcquireEntryPoint entryPoint, const HostOptions& options, const HostDialogs& dialogs);

/// The one that the module gives the picture, or else the name of the picture before with the number of this
/// one behind it.
std::string proposeFileName(const AcquireRecord& record, const std::string& lastName, int imageNumber);
