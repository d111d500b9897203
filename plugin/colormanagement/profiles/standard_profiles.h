#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "colormanagement/profiles/color_profile.h"

/// Profiles that the program makes itself, so that they are there on every machine.
enum class StandardProfile {
  sRgb,
  adobeRgb,   ///< the colours of Adobe RGB (1998)
  wideGamut,  ///< nearly all colours of surfaces
  grey,       ///< the tones of gamma 2.2
  lab         ///< L*a*b* as numbers; for conversions, not for pictures
};

CblIcmProfile standardProfile(StandardProfile profile);
/// Stands for the profile wherever the path of a profile is stored: a file name without a folder.
std::string standardProfilePath(StandardProfile profile);
/// The result is empty when no standard profile has this path.
std::vector<std::byte> readStandardProfile(std::string_view path);

/// Those that a user may choose for pictures.
std::span<const StandardProfile> offeredStandardProfiles();
