#pragma once

#include "colormanagement/profiles/color_profile.h"

/// Tells whether the profile describes the colours of sRGB, whoever has made and named it.
bool isSrgbProfile(const CblIcmProfile& profile);
