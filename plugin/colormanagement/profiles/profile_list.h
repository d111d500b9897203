#pragma once

#include <functional>
#include <string>
#include <vector>

#include "colormanagement/profiles/color_profile.h"
#include "platform/files/paths.h"

using ProfileFilter = std::function<bool(const ProfileKind&)>;

/// What `accepts` takes of the program's own and the installed profiles, by the name that they give
/// themselves.
std::vector<NamedPath> listColorProfiles(const ProfileFilter& accepts);
/// The same of one folder, down to `depth` levels.
std::vector<NamedPath> listProfilesIn(const std::string& folder, int depth, const ProfileFilter& accepts);

/// Tells where the user's own profiles belong; other programs find them there. Ends with '/'; made when
/// missing.
std::string getColorDirectory();
/// The file name for a new profile there, with a number when it is taken: pictures and jobs name the former
/// one.
std::string unusedProfileFileName(const std::string& fileName);

/// The profile of the screen: what `askDisplay` answers, else the one set as `profile` in the section
/// `Monitor` of the configuration, else sRGB.
CblIcmProfile getMonitorProfile(const std::function<CblIcmProfile()>& askDisplay);
