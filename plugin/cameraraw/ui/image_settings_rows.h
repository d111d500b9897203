#pragma once

#include "cameraraw/raw_picture.h"
#include "settings/frame_settings.h"
#include "widgets/edit.h"

/// The items of the image-settings window.
namespace ImageSettingsItem {
enum {
  exposure = 1320,
  exposureNumber,
  whiteBalance,
  whiteBalanceNumber,
  tint,
  tintNumber,
  saturation,
  saturationNumber,
  smoothing,
  smoothingNumber,
  colorNoise,
  colorNoiseNumber,
  asShot,
  measured,
  pipette,
  reset,
  rows,
  histogramMode = 1374,
  pages = 1432,
  histogram = 1448,
  navigator,
};
}

/// These rows serve every picture but a camera file.
Nodes pictureRows(Edit<FrameSettings>& frame);
Nodes cameraFileRows(Edit<FrameSettings>& frame, Edit<RawDevelopmentSettings>& development,
                     const RawCameraRecord& camera);
