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

std::string separationName(const PreferencesRecord& preferences) {
  if (!preferences.CMS_Plug_Play_CMYK.empty()) return preferences.CMS_Plug_Play_CMYK;
  const std::string factoryFile = stringText(Text::factorySeparationFile);
  return findPathByFileName(listSeparationFiles(), factoryFile) ? factoryFile : freeProfileName;
}

std::string separationProfilePath(const PreferencesRecord& preferences) {
  const std::string name = separationName(preferences);
  return hasExtension(name, "ast") ? std::string() : resolveSeparationPath(name);
}

std::string hsvSeparationPath(const PreferencesRecord& preferences) {
  if (!isPlainFileName(preferences.CMS_CMYK_Tab)) return {};
  return joinPath(joinPath(getAppDataFolder(), "CB Profile"), preferences.CMS_CMYK_Tab);
}

void repairSeparationChoice(PreferencesRecord& preferences) {
  std::string& name = preferences.CMS_Plug_Play_CMYK;
  if (!name.empty() && !resolveSeparationPath(name).empty()) return;
  name.clear();
  name = getFileNamePart(resolveSeparationPath(separationName(preferences)));
}
