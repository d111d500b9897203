#pragma once

#include <algorithm>
#include <random>
#include <span>
#include <vector>

#include "qtdialogs/profiling/color/color_math.h"
#include "qtdialogs/profiling/icc/lut16.h"

/// A printer with cyan, magenta and yellow ink, whose dots spread, on a bluish paper. Colours are mixed from
/// the eight ways in which the inks can lie on each other (Neugebauer), with the light that the paper
/// scatters under the dots (Yule and Nielsen).
struct SimulatedPrinter {
  /// The bits of the index stand for cyan, magenta and yellow.
  std::array<Vector3, 8> overprints{{{95, 1, -4},
                                     {56, -36, -49},
                                     {49, 73, -6},
                                     {25, 21, -47},
                                     {89, -5, 92},
                                     {50, -64, 27},
                                     {48, 67, 48},
                                     {9, 1, -1}}};
  Vector3 dotGain{0.12, 0.14, 0.10};  ///< of a half tone
  Vector3 drift{};                    ///< is added to the RGB

  Vector3 print(const Vector3& rgb) const {
    constexpr double scattering = 2.5;
    Vector3 mixed{};
    for (std::size_t inks = 0; inks < overprints.size(); ++inks) {
      double area = 1;
      for (std::size_t i = 0; i < 3; ++i) {
        const double ink = 1 - std::clamp(rgb[i] + drift[i], 0.0, 1.0),
                     covered = ink + 4 * dotGain[i] * ink * (1 - ink);
        area *= inks >> i & 1 ? covered : 1 - covered;
      }
      const Vector3 xyz = labToXyz(overprints[inks]);
      for (std::size_t i = 0; i < 3; ++i) mixed[i] += area * std::pow(xyz[i], 1 / scattering);
    }
    for (double& part : mixed) part = std::pow(part, scattering);
    return xyzToLab(mixed);
  }

  /// The same as it looks to an eye that takes the paper for white.
  Vector3 printRelative(const Vector3& rgb) const {
    return adaptLab(bradfordAdaptation(labToXyz(overprints[0]), connectionWhite), print(rgb));
  }

  /// Every patch comes out a little different from what it should be.
  std::vector<Vector3> printPatches(std::span<const Vector3> patches) const {
    std::mt19937 random(1);
    std::normal_distribution noise(0.0, 0.3);
    std::vector<Vector3> colors;
    for (const Vector3& rgb : patches)
      colors.push_back(print(rgb) + Vector3{noise(random), noise(random), noise(random)});
    return colors;
  }
};

/// A small profile for tests that only need one that can be edited. Its three intents share one table.
inline CblICCProfile makePlainPrinterProfile() {
  CblICCLut16Entry toLab(3, 9, 2), toRgb(3, 9, 2);
  toLab.fillFromFunction([](const Vector3& rgb) { return Vector3{rgb[1], 0.5, 0.5}; }, [](double) {});
  toRgb.fillFromFunction(
      [](const Vector3& lab) {
        return Vector3{lab[0] + lab[1] - 0.5, lab[0], lab[0] - lab[2] + 0.5};
      },
      [](double) {});
  CblICCProfile profile("prtr", "RGB ", "Lab ");
  profile.setDescription("Glossy/A4");
  profile.setTag("A2B0", toLab.serialize());
  profile.setTag("B2A0", toRgb.serialize());
  profile.addLinkedTag("B2A1", "B2A0");
  profile.addLinkedTag("B2A2", "B2A0");
  return profile;
}
