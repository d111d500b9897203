#include "colormanagement/profiles/standard_profiles.h"

#include <algorithm>
#include <array>

#include "colormanagement/lcms_handles.h"
#include "platform/byte_reader.h"

namespace {

struct RgbSpace {
  cmsCIExyY white;
  cmsCIExyYTRIPLE primaries;
};

constexpr cmsCIExyY daylight{0.3127, 0.3290, 1};
constexpr RgbSpace sRgbSpace{daylight, {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}}};
constexpr RgbSpace adobeRgbSpace{daylight, {{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}}};
constexpr RgbSpace wideGamutSpace{{0.3457, 0.3585, 1},
                                  {{0.7347, 0.2653, 1}, {0.1152, 0.8264, 1}, {0.1566, 0.0177, 1}}};

/// 2.2 as profiles store it.
constexpr double gamma22 = 563 / 256.0;

const char* nameOf(StandardProfile profile) {
  switch (profile) {
    case StandardProfile::sRgb:
      return "sRGB (Brightlane)";
    case StandardProfile::adobeRgb:
      return "Compatible with Adobe RGB (1998)";
    case StandardProfile::wideGamut:
      return "Wide Gamut RGB (Brightlane)";
    case StandardProfile::grey:
      return "Grey Gamma 2.2 (Brightlane)";
    case StandardProfile::lab:
      break;
  }
  return "Lab (Brightlane)";
}

LcmsProfile makeRgbProfile(const RgbSpace& space, const LcmsCurve& curve) {
  const std::array<cmsToneCurve*, 3> curves{curve.get(), curve.get(), curve.get()};
  return LcmsProfile(cmsCreateRGBProfile(&space.white, &space.primaries, curves.data()));
}

LcmsProfile makeProfile(StandardProfile profile) {
  const LcmsCurve gamma(cmsBuildGamma(nullptr, gamma22));
  switch (profile) {
    case StandardProfile::sRgb: {
      constexpr std::array<double, 5> curve{2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
      return makeRgbProfile(sRgbSpace, LcmsCurve(cmsBuildParametricToneCurve(nullptr, 4, curve.data())));
    }
    case StandardProfile::adobeRgb:
      return makeRgbProfile(adobeRgbSpace, gamma);
    case StandardProfile::wideGamut:
      return makeRgbProfile(wideGamutSpace, gamma);
    case StandardProfile::grey:
      return LcmsProfile(cmsCreateGrayProfile(cmsD50_xyY(), gamma.get()));
    case StandardProfile::lab:
      break;
  }
  return LcmsProfile(cmsCreateLab2Profile(nullptr));
}

/// Without the time of its making a profile has the same bytes every time, and is known again in a file.
std::vector<std::byte> withFixedDate(std::vector<std::byte> profile) {
  constexpr std::size_t datePosition = 24;
  ByteWriter date(ByteOrder::big);
  for (const int part : {2026, 1, 1, 0, 0, 0}) date.u16(std::uint16_t(part));
  if (profile.size() >= datePosition + date.size()) std::ranges::copy(date.written(), &profile[datePosition]);
  return profile;
}

}  // namespace

CblIcmProfile standardProfile(StandardProfile profile) {
  return CblIcmProfile(standardProfilePath(profile));
}

std::string standardProfilePath(StandardProfile profile) {
  return std::string(nameOf(profile)) + ".icc";
}

std::vector<std::byte> readStandardProfile(std::string_view path) {
  for (const auto profile : {StandardProfile::sRgb, StandardProfile::adobeRgb, StandardProfile::wideGamut,
                             StandardProfile::grey, StandardProfile::lab}) {
    if (path != standardProfilePath(profile)) continue;
    const LcmsProfile made = makeProfile(profile);
    cmsSetProfileVersion(made.get(), 2.1);  // the version that every program reads
    describeProfile(made.get(), nameOf(profile));
    return withFixedDate(bytesOfProfile(made.get()));
  }
  return {};
}

std::span<const StandardProfile> offeredStandardProfiles() {
  static constexpr std::array offered{StandardProfile::sRgb, StandardProfile::adobeRgb,
                                      StandardProfile::wideGamut, StandardProfile::grey};
  return offered;
}
