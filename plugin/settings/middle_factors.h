#pragma once

#include "settings/preferences.h"

// How many percent of the way to middle grey the image automatic moves the mid-tones. The options hold the
// distance from the usual factors.

inline constexpr int usualLightenFactor = -30, usualDarkenFactor = 30;

/// Dark pictures get a factor from -100 to 0.
inline double lightenFactor(const PreferencesRecord& options) {
  return usualLightenFactor + double(options.Auto_MiddleFactor_Light);
}

/// Bright pictures get a factor from 0 to 100.
inline double darkenFactor(const PreferencesRecord& options) {
  return usualDarkenFactor + double(options.Auto_MiddleFactor_Shadow);
}
