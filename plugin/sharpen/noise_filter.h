#pragma once

#include <cstdint>
#include <functional>

#include "imaging/image_view.h"
#include "platform/locked_flag.h"

/// Noise reduction of camera pictures.
struct NoiseFilterSettings {
  int chromaAmount = 0, lightnessAmount = 0;  ///< percent; 0 leaves colours or lightness alone
  double scale = 1;                           ///< displayed pixels for each pixel of the picture
  double noiseFactor = 1;                     ///< of the camera model
};

/// Converts line-planar rows in place between RGB of 0 to 65,535 and L*a*b* with L* from 0 to 100.
struct LabConversion {
  std::function<void(ImageView<float> rows)> rgbToLab, labToRgb;
};

/// Smooths colours over a wide and lightness over a narrow neighbourhood without blurring edges. `finished`
/// receives the rows of `block` from `firstRow` on; the rows around them are only looked at. It may lie in
/// `block`. It answers false when cancelled: then nothing was written.
bool filterBlockTwoStage16(SourceView<std::uint16_t> block, int firstRow, ImageView<std::uint16_t> finished,
                           SampleLayout layout, const NoiseFilterSettings& settings, const LabConversion& lab,
                           const LockedFlag* cancel = nullptr);
