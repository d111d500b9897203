#pragma once

#include <memory>

#include "colormanagement/color_settings.h"
#include "imagefiles/image_reader.h"
#include "tonal/gamma_settings.h"

/// The road converts the colours itself, so this only knows the standard profiles and changes no sample.
class StoredSampleColors : public ReaderColors {
 public:
  std::vector<std::byte> defaultProfile(int exifColorSpace) const override;
  std::vector<std::uint16_t> gammaCurve(double gamma) const override;
};

/// Thumbnails and other pictures don't take the road: a reader with these settings gives its 8-bit rows in
/// the working space and its gamma. A profile that can't be used leaves the colours as they are.
ImageReaderSettings workingSpaceReaderSettings(const ColorSettings& colors, const GammaSettings& gammas);
