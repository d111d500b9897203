#include "colormanagement/profiles/profile_list.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/transforms/color_transform.h"
#include "platform/configuration.h"
#include "platform/data_error.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"

namespace {

std::string environment(const char* name, const std::string& otherwise) {
  const char* value = std::getenv(name);
  return value != nullptr && *value != '\0' ? value : otherwise;
}

/// A sound header doesn't tell: with a damaged profile the working space's numbers would be shown as they
/// are.
bool canShowColors(const CblIcmProfile& monitor) try {
  return monitor.isValid() &&
         ColorTransform(standardProfile(StandardProfile::sRgb), monitor, RenderingIntent::perceptual)
                 .destinationChannels() == 3;
} catch (const DataError&) {
  return false;
}

std::string userDataFolder() {
  return environment("XDG_DATA_HOME", joinPath(environment("HOME", "/"), ".local/share"));
}

/// All folders for profiles, the user's first.
std::vector<std::string> colorDirectories() {
  std::vector<std::string> folders{joinPath(userDataFolder(), "color/icc"), joinPath(userDataFolder(), "icc"),
                                   joinPath(environment("HOME", "/"), ".color/icc")};
  std::istringstream shared(environment("XDG_DATA_DIRS", "/usr/local/share:/usr/share"));
  for (std::string folder; std::getline(shared, folder, ':');)
    folders.push_back(joinPath(folder, "color/icc"));
  folders.push_back("/var/lib/color/icc");
  return folders;
}

bool isProfileName(const std::string& path) {
  return hasExtension(path, "icc") || hasExtension(path, "icm");
}

/// Adds the profile under the name that it gives itself, or that its file has.
void addIfAccepted(const std::string& path, const ProfileFilter& accepts, std::vector<NamedPath>& list) {
  const CblIcmProfile profile(path);
  const auto kind = readProfileKind(profile);
  if (!kind || !accepts(*kind)) return;
  const std::string description = profile.getDescription();
  list.push_back({description.empty() ? splitPath(path).name : description, path});
}

}  // namespace

std::vector<NamedPath> listColorProfiles(const ProfileFilter& accepts) {
  std::vector<NamedPath> list;
  for (const StandardProfile profile : offeredStandardProfiles())
    addIfAccepted(standardProfilePath(profile), accepts, list);
  constexpr int depth = 4;  // packages put theirs into folders of their own
  for (const std::string& folder : colorDirectories())
    std::ranges::move(listProfilesIn(folder, depth, accepts), std::back_inserter(list));
  return list;
}

std::vector<NamedPath> listProfilesIn(const std::string& folder, int depth, const ProfileFilter& accepts) {
  std::vector<NamedPath> list;
  walkFolderTree(folder, depth, [&](const std::filesystem::directory_entry& entry) {
    std::error_code error;
    const std::string path = entry.path().string();
    if (isProfileName(path) && entry.is_regular_file(error)) addIfAccepted(path, accepts, list);
    return true;
  });
  return list;
}

std::string getColorDirectory() {
  const std::string folder = joinPath(userDataFolder(), "color/icc/");
  return createFolderTree(folder) ? folder : std::string();
}

std::string unusedProfileFileName(const std::string& fileName) {
  const PathParts parts = splitPath(fileName);
  std::string free = fileName;
  for (int number = 2; fileExists(joinPath(getColorDirectory(), free)); ++number)
    free = parts.name + " " + std::to_string(number) + parts.extension;
  return free;
}

CblIcmProfile getMonitorProfile(const std::function<CblIcmProfile()>& askDisplay) {
  if (askDisplay) {
    if (CblIcmProfile answer = askDisplay(); canShowColors(answer)) return answer;
  }
  const CblIcmProfile chosen(configurationValue("Monitor", "profile"));
  return canShowColors(chosen) ? chosen : standardProfile(StandardProfile::sRgb);
}
