#pragma once

#include <functional>
#include <optional>

#include "calibration/target_patches.h"
#include "colormanagement/profiles/color_profile.h"
#include "colormanagement/profiles/profile_writer.h"

struct CalibrationSettings {
  double gamma = 2.2;  ///< of the picture's samples
  bool limitGammaSlope = false;
  RgbPrimaries workingPrimaries = adobeRgbPrimaries;
  bool isCameraRaw = false;
};

/// What an input profile is made of.
struct FittedProfile {
  MeasuredGrid grid;
  InputProfileOptions options;
  double meanDeltaE = 0;
};

/// It gives nothing when the grid doesn't lie on an even scan of this reference's target.
std::optional<FittedProfile> runIt8Calibration(const TargetPicture& picture, const Quad& target,
                                               const It8ReferenceData& reference,
                                               const CalibrationSettings& settings);

/// What may be wrong with a photograph of the WMPro target.
enum class TargetDoubt { unevenPatches, noGreyAxis, unevenGreys, unevenLight };
/// Tells the user, and answers whether to go on. After `noGreyAxis` there is no going on.
using AskAboutDoubt = std::function<bool(TargetDoubt doubt)>;

std::optional<FittedProfile> runWmProCalibration(const TargetPicture& picture, const Quad& target,
                                                 const It8ReferenceData& reference,
                                                 const CalibrationSettings& settings,
                                                 const AskAboutDoubt& goesOn);
