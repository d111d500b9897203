#pragma once

#include <lcms2.h>

#include <cstddef>
#include <string>
#include <vector>

// Profiles before version 4 hold a description twice: in 7 bits, and in Unicode. LittleCMS knows only the
// first.

/// Gives the German text when the profile has several languages, and an empty one when it has none.
std::string profileText(cmsHPROFILE profile, cmsInfoType kind);

/// Makes the element 'desc' of a profile before version 4.
std::vector<std::byte> makeDescriptionElement(const std::string& description);

constexpr char profileCopyright[] = "Made by Brightlane, Tervane Roreriz. No rights reserved.";
