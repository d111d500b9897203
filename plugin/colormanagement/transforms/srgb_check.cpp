/*
 * Sends six probe colours through a conversion to sRGB and accepts the profile if no 8-bit sample
 * moves by more than 1. Profiles that aren't RGB, or are for output, are turned away before a
 * transform is built.
 */
#include "colormanagement/transforms/srgb_check.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/transforms/color_transform.h"
#include "platform/data_error.h"

bool isSrgbProfile(const CblIcmProfile& profile) try {
  const auto kind = readProfileKind(profile);
  if (!kind || kind->space != ProfileSpace::rgb || kind->deviceClass == ProfileClass::output) return false;
  // Greys show the tone curve. The colours lie inside the gamut, where a wider space isn't clipped to them.
  using Probes = std::array<std::uint8_t, 18>;
  constexpr Probes probes{20, 20, 20, 128, 128, 128, 240, 240, 240, 200, 80, 80, 80, 200, 80, 80, 80, 200};
  Probes converted = probes;
  // The 18 samples are six pixels in one row, converted in place.
  ColorTransform(profile, standardProfile(StandardProfile::sRgb), RenderingIntent::relativeColorimetric)
      .convert(ImageView(converted.data(), 1, int(probes.size() / 3), 3), SampleLayout::interleaved);
  return std::ranges::equal(probes, converted, [](int a, int b) { return std::abs(a - b) <= 1; });
} catch (const DataError&) {
  // A profile that can't be read or converted counts as not sRGB; other exceptions pass through.
  return false;
}
