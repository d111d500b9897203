#pragma once

#include <memory>

#include "colorcorrection/grey_conversion.h"
#include "imagefiles/image_reader.h"
#include "settings/preferences.h"

/// For the road, which converts the colours itself: knows the standard profiles and changes no sample.
class StoredSampleColors : public ReaderColors {
 public:
  std::vector<std::byte> defaultProfile(int exifColorSpace) const override;
  std::vector<std::uint16_t> gammaCurve(double gamma, int channel) const override;
};

/// For thumbnails and other pictures that don't take the road: a reader with these settings gives its 8-bit
/// rows in the working space and its gamma. A profile that can't be used leaves the colours as they are.
ImageReaderSettings workingSpaceReaderSettings(const PreferencesRecord& preferences,
                                               const GreyConversion& grey = {});
