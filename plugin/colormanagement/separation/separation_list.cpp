#include "colormanagement/separation/separation_list.h"

#include <algorithm>

#include "colormanagement/profiles/profile_list.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/string_table.h"
#include "platform/text.h"

namespace {

constexpr char freeProfileName[] = "default_cmyk.icc";  ///< of the package libgs-common

std::vector<NamedPath> listSeparationFiles() {
  std::vector<NamedPath> files;
  walkFolderTree(getCmykProfilesFolder(), 1, [&](const std::filesystem::directory_entry& entry) {
    const std::string path = entry.path().string();
    if (hasExtension(path, "ast") && !isDirectory(path)) files.push_back({getFileNamePart(path), path});
    return true;
  });
  return files;
}

std::vector<NamedPath> listFolderProfiles() {
  return listProfilesIn(getCmykProfilesFolder(), 1,
                        [](const ProfileKind& kind) { return kind.space == ProfileSpace::cmyk; });
}

std::vector<NamedPath> listSystemProfiles() {
  return listColorProfiles([](const ProfileKind& kind) {
    return kind == ProfileKind{ProfileClass::output, ProfileSpace::cmyk};
  });
}

std::vector<NamedPath> sorted(std::vector<NamedPath> list) {
  std::ranges::sort(list, {}, [](const NamedPath& entry) { return upperCaseText(entry.name); });
  return list;
}

}  // namespace

SeparationList listSeparations() {
  return {sorted(listSeparationFiles()), sorted(listFolderProfiles()), sorted(listSystemProfiles())};
}

std::string getCmykProfilesFolder() {
  const std::string folder = joinPath(getAppDataFolder(), "TQCMYK Profile/");
  return createFolderTree(folder) ? folder : std::string();
}

std::string resolveSeparationPath(const std::string& name) {
  for (const auto makeList : {listSeparationFiles, listFolderProfiles, listSystemProfiles}) {
    const std::vector<NamedPath> list = makeList();
    if (const auto found = findPathByFileName(list, name)) return list[*found].path;
  }
  return {};
}

std::string separationName(const std::string& chosen) {
  if (!chosen.empty()) return chosen;
  const std::string factoryFile = stringText(Text::factorySeparationFile);
  return findPathByFileName(listSeparationFiles(), factoryFile) ? factoryFile : freeProfileName;
}

std::string freeCmykProfilePath() {
  const std::vector<NamedPath> list = listSystemProfiles();
  const auto found = findPathByFileName(list, freeProfileName);
  return found ? list[*found].path : std::string();
}

std::string separationProfilePath(const std::string& chosen) {
  const std::string name = separationName(chosen);
  return hasExtension(name, "ast") ? std::string() : resolveSeparationPath(name);
}

std::string hsvSeparationPath(const std::string& name) {
  return isPlainFileName(name) ? joinPath(joinPath(getAppDataFolder(), "CB Profile"), name) : "";
}

std::string existingSeparation(const std::string& chosen) {
  if (!chosen.empty() && !resolveSeparationPath(chosen).empty()) return chosen;
  return getFileNamePart(resolveSeparationPath(separationName({})));
}
