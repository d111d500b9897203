#pragma once

#include <lcms2.h>

#include <string>

// Profiles before version 4 hold a description twice: in 7 bits, and in Unicode. LittleCMS knows only the
// first.

/// In German when the profile has several languages; empty when it has no such text.
std::string profileText(cmsHPROFILE profile, cmsInfoType kind);
