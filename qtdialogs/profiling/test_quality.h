#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <span>
#include <vector>

#include "colormanagement/lcms_handles.h"
#include "qtdialogs/profiling/color/color_math.h"

/// Judges a profile as other programs see it, through LittleCMS, against the printer that it was made for.
class ProfileJudge {
 public:
  using Colors = std::vector<Vector3>;
  /// Gives the L*a*b* relative to the paper that an RGB is printed in.
  using Printer = std::function<Vector3(const Vector3&)>;
  struct Errors {
    double mean = 0, largest = 0;
  };
  struct Ramps {
    double largestStep = 0;
    double largestReversal = 0;  ///< of lightness, from one step to the next
    double deepestDip = 0;       ///< of lightness, below that of any earlier step
  };

  ProfileJudge(std::span<const std::byte> profile, Printer printer)
      : profile_(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size()))),
        printer_(std::move(printer)) {
    std::mt19937 random(2);
    std::uniform_real_distribution<double> level(0, 1);
    for (int i = 0; i < 2000; ++i) devices_.push_back({level(random), level(random), level(random)});
  }

  Errors forwardErrors() const {
    return compare(convert(profile_, lab_, INTENT_RELATIVE_COLORIMETRIC, devices_), print(devices_));
  }

  Errors errorsOfPrintableColors() const {
    const Colors wanted = print(devices_);
    return compare(print(convert(lab_, profile_, INTENT_RELATIVE_COLORIMETRIC, wanted)), wanted);
  }

  double largestChromaOfGreys(int intent) const {
    Colors greys;
    for (double lightness = 20; lightness <= 95; ++lightness) greys.push_back({lightness, 0, 0});
    return chromaOf(std::ranges::max(print(convert(lab_, profile_, intent, greys)), {}, chromaOf));
  }

  /// The lowest channel that white is printed with, from 0 to 255.
  double white(int intent) const {
    return 255 * std::ranges::min(convert(sRgb_, profile_, intent, {{1, 1, 1}}).front());
  }

  /// Prints ramps from black to white, and from the primaries and secondaries of sRGB to both.
  Ramps ramps(int intent) const {
    constexpr std::size_t steps = 256;
    Colors colors;
    const auto addRamp = [&](const Vector3& dark, const Vector3& light) {
      for (std::size_t i = 0; i < steps; ++i)
        colors.push_back(vec3Lerp(dark, light, double(i) / (steps - 1)));
    };
    for (int corner = 1; corner < 8; ++corner) {
      const Vector3 pure{double(corner & 1), double(corner >> 1 & 1), double(corner >> 2)};
      addRamp({0, 0, 0}, pure);
      if (corner < 7) addRamp(pure, {1, 1, 1});
    }
    const Colors printed = print(convert(sRgb_, profile_, intent, colors));
    Ramps found;
    double lightest = 0;
    for (std::size_t i = 1; i < printed.size(); ++i) {
      lightest = i % steps == 0 ? printed[i][0] : std::max(lightest, printed[i][0]);
      if (i % steps == 0) continue;
      found.deepestDip = std::max(found.deepestDip, lightest - printed[i][0]);
      found.largestStep = std::max(found.largestStep, colorDistance(printed[i], printed[i - 1]));
      found.largestReversal = std::max(found.largestReversal, printed[i - 1][0] - printed[i][0]);
    }
    return found;
  }

  Colors printSrgb(int intent, const Colors& colors) const {
    return print(convert(sRgb_, profile_, intent, colors));
  }

 private:
  static Colors convert(const LcmsProfile& from, const LcmsProfile& to, int intent, Colors colors) {
    const auto format = [](const LcmsProfile& profile) -> cmsUInt32Number {
      return cmsGetColorSpace(profile.get()) == cmsSigLabData ? TYPE_Lab_DBL : TYPE_RGB_DBL;
    };
    const LcmsTransform transform(
        cmsCreateTransform(from.get(), format(from), to.get(), format(to), cmsUInt32Number(intent), 0));
    cmsDoTransform(transform.get(), colors.data(), colors.data(), cmsUInt32Number(colors.size()));
    return colors;
  }

  Colors print(Colors colors) const {
    std::ranges::transform(colors, colors.begin(), printer_);
    return colors;
  }

  static Errors compare(const Colors& a, const Colors& b) {
    Errors errors;
    for (std::size_t i = 0; i < a.size(); ++i) {
      errors.mean += colorDistance(a[i], b[i]) / double(a.size());
      errors.largest = std::max(errors.largest, colorDistance(a[i], b[i]));
    }
    return errors;
  }

  LcmsProfile profile_, lab_{cmsCreateLab2Profile(nullptr)}, sRgb_{cmsCreate_sRGBProfile()};
  Printer printer_;
  Colors devices_;
};

inline void expectTruePrints(const ProfileJudge& judge) {
  const ProfileJudge::Errors forward = judge.forwardErrors(), printed = judge.errorsOfPrintableColors();
  EXPECT_LT(forward.mean, 0.7);
  EXPECT_LT(forward.largest, 2.5);
  EXPECT_LT(printed.mean, 1);
  EXPECT_LT(printed.largest, 4);
  for (const int intent : {INTENT_PERCEPTUAL, INTENT_RELATIVE_COLORIMETRIC, INTENT_SATURATION}) {
    SCOPED_TRACE(intent);
    EXPECT_LT(judge.largestChromaOfGreys(intent), intent == INTENT_RELATIVE_COLORIMETRIC ? 1 : 3);
    EXPECT_GE(std::lround(judge.white(intent)), 254);
    const ProfileJudge::Ramps ramps = judge.ramps(intent);
    EXPECT_LT(ramps.largestStep, 3);
    EXPECT_LT(ramps.largestReversal, 0.3);
    // Colours beyond the gamut are clipped one by one in the other intents, so a ramp may sag there a little.
    EXPECT_LT(ramps.deepestDip, intent == INTENT_PERCEPTUAL ? 0.3 : 5);
  }
}
