#include "batch/hotfolder/folder_check.h"

#include <sys/stat.h>

#include <array>
#include <filesystem>
#include <map>
#include <set>
#include <vector>

#include "platform/files/files.h"

namespace {

/// It is the same for all ways to a folder.
std::string folderIdentity(const std::string& folder) {
  if (struct stat found{}; stat(folder.c_str(), &found) == 0)
    return std::to_string(found.st_dev) + ":" + std::to_string(found.st_ino);
  return std::filesystem::path(folder + "/").lexically_normal();
}

struct TargetFolder {
  std::string HotFolderRecord::*path;
  const char* name;
};
constexpr std::array targetFolders{TargetFolder{&HotFolderRecord::outputFolder, "Der Ausgabeordner"},
                                   TargetFolder{&HotFolderRecord::archiveFolder, "Das Archiv"},
                                   TargetFolder{&HotFolderRecord::errorFolder, "Der Fehlerordner"}};

/// Leads from the identity of an input folder to those of the folders that its files go to.
using FolderWays = std::map<std::string, std::vector<std::string>>;

std::vector<std::string> checkedTargets(const HotFolderRecord& entry) {
  if (entry.outputFolder.empty()) throw entryFailure(entry, "Es ist kein Ausgabeordner gewählt.");
  std::vector<std::string> targets;
  for (const auto& [path, name] : targetFolders) {
    const std::string& folder = entry.*path;
    if (folder.empty()) continue;
    if (!isDirectory(folder)) throw entryFailure(entry, name + (" „" + folder + "“ fehlt."));
    if (targets.emplace_back(folderIdentity(folder)) == folderIdentity(entry.inputFolder))
      throw entryFailure(entry, name + std::string(" darf nicht der Eingangsordner sein."));
  }
  return targets;
}

bool leadsBackTo(const std::string& start, const FolderWays& ways) {
  std::set<std::string> reached;
  for (std::vector open{start}; !open.empty();) {
    const auto way = ways.find(open.back());
    open.pop_back();
    if (way == ways.end()) continue;
    for (const std::string& target : way->second) {
      if (reached.insert(target).second) open.push_back(target);
    }
  }
  return reached.contains(start);
}

}  // namespace

WorkFailed entryFailure(const HotFolderRecord& entry, const std::string& reason) {
  return WorkFailed("Eintrag „" + entry.name + "“: " + reason);
}

void checkHotFolders(std::span<const HotFolderRecord> entries) {
  if (entries.empty()) throw WorkFailed("Kein Eintrag hat einen Eingangsordner.");
  FolderWays ways;
  for (const HotFolderRecord& entry : entries) {
    if (!ways.emplace(folderIdentity(entry.inputFolder), checkedTargets(entry)).second)
      throw entryFailure(entry, "Ein anderer Eintrag hat denselben Eingangsordner.");
  }
  for (const HotFolderRecord& entry : entries) {
    if (leadsBackTo(folderIdentity(entry.inputFolder), ways))
      throw entryFailure(entry, "Seine Dateien kämen über andere Einträge wieder in seinen Eingangsordner.");
  }
}
