#pragma once

#include <cstdint>
#include <string>

#include "autodetect/automatic_settings.h"
#include "cameraraw/raw_picture.h"
#include "colormanagement/color_settings.h"
#include "tonal/gamma_settings.h"

/// What shapes a frame's picture although the frame doesn't hold it. A job keeps it with each of its frames.
struct PictureSettings {
  std::uint8_t greyFilter = 0;  ///< 1 to 3: grey is the red, green or blue channel alone
  double softMaskWidth = 0;     ///< 0 to 1
  /// Dust is sought in the infrared channel at these gammas.
  double infraredGammaPositive = 1.8, infraredGammaNegative = 1.8;
  bool isDustExpert = false;       ///< the layers of dust removal use what their dialog shows to experts only
  float filmTolerance = 0.00016f;  ///< see `FilmMeasuring`

  bool operator==(const PictureSettings&) const = default;
};

/// What the user has chosen for all pictures, as far as a run or a preview reads it.
struct RunSettings {
  ColorSettings colors = {};
  GammaSettings gammas = {};
  PictureSettings picture = {};
  AutomaticSettings automatic = {};
  bool scalesSmoothly = true;
  int largePreviewFactor = 1;
  std::string scratchFolder = {};
  RawCachePlace rawCache = {};

  bool operator==(const RunSettings&) const = default;
};
