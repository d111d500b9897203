#pragma once

#include "colormanagement/profiles/color_profile.h"

class QScreen;

/// The profile that the display server has for a screen; invalid when it has none.
CblIcmProfile readDisplayProfile(const QScreen* screen);
