#pragma once

#include <algorithm>

#include "settings/preferences.h"

/// The preference that holds the gamma for film, for camera raw files or for everything else.
inline double PreferencesRecord::*activeGammaOf(bool isTransparent, bool isCameraRaw) {
  if (isTransparent) return &PreferencesRecord::General_Gamma_T;
  return isCameraRaw ? &PreferencesRecord::General_Gamma_WM : &PreferencesRecord::General_Gamma_R;
}

/// It stays within 0.4 to 3, as the options allow, whatever the preferences hold.
inline double getActiveGamma(const PreferencesRecord& preferences, bool isTransparent, bool isCameraRaw) {
  return std::clamp(preferences.*activeGammaOf(isTransparent, isCameraRaw), 0.4, 3.0);
}
