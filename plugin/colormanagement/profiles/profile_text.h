#pragma once

#include <lcms2.h>

#include <cstddef>
#include <string>
#include <vector>

// Profiles before version 4 hold a description twice: in 7 bits, and in Unicode. LittleCMS knows only the
// first.

/// In German when the profile has several languages; empty when it has no such text.
std::string profileText(cmsHPROFILE profile, cmsInfoType kind);

/// Makes the element 'desc' of a profile before version 4.
std::vector<std::byte> makeDescriptionElement(const std::string& description);

constexpr char profileCopyright[] = "Made by Brightlane, Tervane Roreriz. No rights reserved.";
