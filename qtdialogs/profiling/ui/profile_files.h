#pragma once

#include <optional>
#include <string>

#include "qtdialogs/profiling/icc/icc_profile.h"
#include "widgets/standard/choosers.h"

inline const FileFilter profileFileFilter{"Profile", "*.icc;*.icm"};

/// Asks for a file in the user's folder of profiles and writes the profile there, with the name of
/// the file as its description. After a failure the user is told and asked again. It gives the path, or
/// nothing when the user cancels.
std::optional<std::string> askAndSaveProfile(QWidget* owner, CblICCProfile profile, const std::string& title,
                                             const std::string& proposedName);
