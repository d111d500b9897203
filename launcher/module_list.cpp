#include "launcher/module_list.h"

#include <algorithm>
#include <filesystem>

#include "launcher/module_file.h"
#include "platform/configuration.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

constexpr char moduleExtension[] = "8ba";
constexpr char versionFolderStart[] = "Brightlane ";

class ModuleList {
 public:
  void addModulesIn(const std::string& folder) {
    for (const std::string& path : entriesOf(folder)) {
      if (hasExtension(path, moduleExtension) && !isDirectory(path)) addModule(path, true);
    }
  }

  void addModulesInVersionFolders(const std::string& folder) {
    for (const std::string& path : entriesOf(folder)) {
      if (getFileNamePart(path).starts_with(versionFolderStart) && isDirectory(path)) addModulesIn(path);
    }
  }

  void addLinkedModules(const std::string& folder) {
    for (const std::string& path : entriesOf(folder)) {
      std::error_code error;
      if (hasExtension(path, moduleExtension) || !std::filesystem::is_symlink(path, error)) continue;
      const std::string target = std::filesystem::canonical(path, error).string();
      if (!error && hasExtension(target, moduleExtension) && !isDirectory(target)) addModule(target, false);
    }
  }

  bool hasOne() const { return entries_.size() == 1; }
  std::vector<ModuleEntry> take() { return std::move(entries_); }

 private:
  static std::vector<std::string> entriesOf(const std::string& folder) {
    std::vector<std::string> paths;
    walkFolderTree(folder, 1, [&](const std::filesystem::directory_entry& entry) {
      paths.push_back(entry.path().string());
      return true;
    });
    std::ranges::sort(paths);
    return paths;
  }

  void addModule(const std::string& path, bool withVersion) {
    const auto module = inspectAcquireModule(path);
    if (!module) return;
    std::string name = module->description.name;
    if (withVersion && !module->version.empty()) name += "  - (v" + module->version + ")";
    if (std::ranges::find(entries_, name, &ModuleEntry::listName) == entries_.end())
      entries_.push_back({path, name});
  }

  std::vector<ModuleEntry> entries_;
};

}  // namespace

std::vector<ModuleEntry> scanForModules(const std::string& folder, const std::string& installationFolder) {
  ModuleList list;
  list.addModulesIn(folder);
  if (!list.hasOne()) list.addModulesInVersionFolders(folder);
  if (!list.hasOne()) {
    for (const std::string& path : configurationValues(versionFolderStart, "PSPluginPath"))
      list.addModulesIn(path);
  }
  if (!list.hasOne()) list.addModulesInVersionFolders(joinPath(installationFolder, "Brightlane Application"));
  list.addLinkedModules(folder);

  std::vector<ModuleEntry> modules = list.take();
  std::ranges::sort(modules, {}, [](const ModuleEntry& entry) { return upperCaseText(entry.listName); });
  return modules;
}
