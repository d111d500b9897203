#pragma once

#include <functional>
#include <string>
#include <vector>

#include "colormanagement/color_profile.h"
#include "platform/paths.h"

using ProfileFilter = std::function<bool(const ProfileKind&)>;

/// Where the user's own profiles belong; other programs find them there. Ends with '/'; made when missing.
std::string getColorDirectory();
/// All folders for profiles, the user's first.
std::vector<std::string> colorDirectories();

/// The installed profiles that `accepts` takes and the program's own, by the name that they give themselves.
std::vector<NamedPath> listColorProfiles(const ProfileFilter& accepts);
/// The same for one folder, without those below it.
std::vector<NamedPath> scanProfileDirectory(const std::string& folder, const ProfileFilter& accepts);

/// The profile of the screen: the one set as `profile` in the section `Monitor` of the configuration, else
/// what `askDisplay` answers, else sRGB.
CblIcmProfile getMonitorProfile(const std::function<CblIcmProfile()>& askDisplay);

/// The input profile that was installed for a model of film scanner, which is named by the id of its text;
/// empty when there is none.
std::string findModelDefaultInputProfile(int modelTextId);
