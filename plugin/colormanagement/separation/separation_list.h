#pragma once

#include <string>
#include <vector>

#include "platform/files/paths.h"

// The user chooses a separation, and it is named by its file name alone: an ".ast" file or a CMYK profile.

/// What the user can choose, in the sections of the list and sorted by what is shown.
struct SeparationList {
  std::vector<NamedPath> files, folderProfiles;  ///< in the separation folder
  std::vector<NamedPath> systemProfiles;
};
SeparationList listSeparations();

/// Tells where the user's own separations belong; ends with '/'.
std::string getCmykProfilesFolder();
/// The file of a separation; empty when there is none of this name.
std::string resolveSeparationPath(const std::string& name);
/// The chosen separation. When none is chosen: the factory file where it is installed, else a free profile.
std::string separationName(const std::string& chosen);
/// The free profile, which is installed with the program; empty when it is gone.
std::string freeCmykProfilePath();
/// The profile that describes the inks of the chosen separation; empty for an ".ast" file.
std::string separationProfilePath(const std::string& chosen);
/// The file of a separation of the older kind; empty when the name is none.
std::string hsvSeparationPath(const std::string& name);

/// The chosen separation, or the default in place of one that is gone.
std::string existingSeparation(const std::string& chosen);
