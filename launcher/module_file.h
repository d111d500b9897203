#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>

#include "interfaces/acquire.h"

/// What the description of an acquire module says; nothing when it describes no such module.
struct ModuleDescription {
  std::string name;
  std::string entryPoint;  ///< name of the exported function
};
std::optional<ModuleDescription> readPipl(std::span<const std::byte> pipl);

struct AcquireModule {
  ModuleDescription description;
  std::string version;  ///< of the file; may be empty
};

/// Looks into a file without running any of it. It gives nothing when it isn't a whole acquire module.
std::optional<AcquireModule> inspectAcquireModule(const std::string& path);

/// Loads a module file, which then stays in the process. The result is null when it isn't an acquire module
/// or can't be loaded.
AcquireEntryPoint loadAcquireModule(const std::string& path);
