#pragma once

#include <cmath>
#include <functional>

#include "calibration/target_patches.h"
#include "colormanagement/lcms_handles.h"

/// For tests: the mean distance between the reference and what LittleCMS makes of the device's answers
/// through the profile. `xyz` has Y = 100 for white.
inline double meanDeltaE(const CblIcmProfile& profile, const It8ReferenceData& reference, TargetKind kind,
                         const std::function<Vector3(const Vector3& xyz)>& answer) {
  const LcmsProfile device = openColorProfile(profile), lab(cmsCreateLab4Profile(nullptr));
  const LcmsTransform toLab(cmsCreateTransform(device.get(), TYPE_RGB_DBL, lab.get(), TYPE_Lab_DBL,
                                               INTENT_RELATIVE_COLORIMETRIC, 0));
  const auto windows = targetWindows(kind);
  double sum = 0;
  for (const TargetWindow& window : windows) {
    const It8PatchEntry& patch = reference.patches[window.row][window.column];
    Vector3 found;
    cmsDoTransform(toLab.get(), answer(patch.xyz).data(), found.data(), 1);
    sum += std::hypot(found[0] - patch.lab[0], found[1] - patch.lab[1], found[2] - patch.lab[2]);
  }
  return sum / double(windows.size());
}
