#pragma once

#include <string>
#include <vector>

struct ModuleEntry {
  std::string path;
  std::string listName;  ///< name and version; never twice in a list
};

/// The acquire modules that can be started. `folder` is the one to look in first; as long as there isn't
/// exactly one module, the search goes on in its folders named "Brightlane ...", in those of the
/// configuration and below `installationFolder`. Links in `folder` to modules elsewhere always count. Sorted
/// by name.
std::vector<ModuleEntry> scanForModules(const std::string& folder, const std::string& installationFolder);
