#pragma once

#include "settings/preferences.h"

/// The preference that holds the gamma for film, for camera raw files or for everything else.
inline double PreferencesRecord::*activeGammaOf(bool isTransparent, bool isCameraRaw) {
  if (isTransparent) return &PreferencesRecord::General_Gamma_T;
  return isCameraRaw ? &PreferencesRecord::General_Gamma_WM : &PreferencesRecord::General_Gamma_R;
}

inline double getActiveGamma(const PreferencesRecord& preferences, bool isTransparent, bool isCameraRaw) {
  return preferences.*activeGammaOf(isTransparent, isCameraRaw);
}

inline void setActiveGamma(PreferencesRecord& preferences, bool isTransparent, bool isCameraRaw,
                           double gamma) {
  preferences.*activeGammaOf(isTransparent, isCameraRaw) = gamma;
}
