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
  std::string name;
  std::string version;  ///< of the file; may be empty
  AcquireEntryPoint entryPoint = nullptr;
};

/// Loads a module file, which then stays in the process. Nothing when it isn't an acquire module.
std::optional<AcquireModule> loadAcquireModule(const std::string& path);
