#include "qtdialogs/profiling/printer_profile.h"

#include <oneapi/tbb/parallel_invoke.h>

#include <algorithm>
#include <atomic>
#include <optional>

#include "colormanagement/profiles/profile_text.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "qtdialogs/profiling/gamut/gamut_mapping.h"
#include "qtdialogs/profiling/icc/lut16.h"
#include "qtdialogs/profiling/icc/profile_evaluation.h"
#include "qtdialogs/profiling/printer_model.h"

namespace {

constexpr double gamutResolution = 9;
constexpr std::size_t colorCurveEntries = 2048, gamutCurveEntries = 256;

/// Adds up the steps of a build, of which several run at a time.
class BuildProgress {
 public:
  explicit BuildProgress(Progress& progress) : progress_(progress) {}

  StepProgress step(int percent) {
    return [this, percent, counted = std::make_shared<std::atomic<int>>(0)](double fraction) {
      progress_.throwIfCancelled();
      const int reached = int(fraction * percent);
      for (int before = *counted; before < reached;) {
        if (counted->compare_exchange_weak(before, reached))
          return progress_.report(done_ += reached - before, 100);
      }
    };
  }

 private:
  Progress& progress_;
  std::atomic<int> done_ = 0;
};

/// The working space whose colours the perceptual and the saturation table fit into those of the printer.
struct ReferenceSpace {
  std::function<Vector3(const Vector3&)> rgbToLab =
      evaluateProfile(CblICCProfile(standardProfile(StandardProfile::wideGamut).readWholeProfile()));
  CblAppearanceModel appearance{labToXyz(rgbToLab({1, 1, 1}))};
  CblGamut gamut = CblGamut::ofDevice(
      [this](const Vector3& rgb) { return appearance.labToJab(rgbToLab(rgb)); }, gamutResolution);
};

PrinterSamples measuredSamples(std::span<const Vector3> rgb, std::span<const Vector3> lab) {
  constexpr double beyondAllColors = 400;
  PrinterSamples samples;
  for (std::size_t i = 0; i < std::min(rgb.size(), lab.size()); ++i) {
    if (lab[i][0] > 0 && vec3Norm(lab[i]) < beyondAllColors) samples.push_back({rgb[i], lab[i]});
  }
  return samples;
}

CblGamut gamutOfPrinter(const MeasuredPrinter& printer) {
  const auto rgbToJab = [&](const Vector3& rgb) {
    return printer.appearance.labToJab(printer.rgbToLab.interpolate(rgb));
  };
  return CblGamut::ofDevice(rgbToJab, gamutResolution);
}

IccElement makeColorTable(const CblICCLut16Entry::Function& function, const StepProgress& progress) {
  CblICCLut16Entry table(3, profileGridPoints, colorCurveEntries);
  table.fillFromFunction(function, progress);
  return table.serialize();
}

IccElement makeGamutTable(const MeasuredPrinter& printer, const CblGamut& gamut,
                          const StepProgress& progress) {
  CblICCLut16Entry table(1, profileGridPoints, gamutCurveEntries);
  const auto isOutside = [&](const Vector3& encoded) {
    return Vector3{gamut.surface().relativeRadius(printer.appearanceOf(decodeLab(encoded))) > 1 ? 1.0 : 0.0};
  };
  table.fillFromFunction(isOutside, progress);
  return table.serialize();
}

}  // namespace

CblICCProfile buildPrinterProfile(std::span<const Vector3> rgb, std::span<const Vector3> lab,
                                  Progress& progress) {
  const PrinterSamples samples = measuredSamples(rgb, lab);
  if (samples.empty()) throw NoGamut();
  BuildProgress build(progress);

  const MeasuredPrinter printer(samples, build.step(3));
  std::optional<ReferenceSpace> reference;
  std::optional<CblGamut> gamut;
  std::optional<CblDataInterpolator<3>> relativeColors, appearance;
  tbb::parallel_invoke([&] { reference.emplace(); }, [&] { gamut = gamutOfPrinter(printer); },
                       [&] { relativeColors = fitRelativeColors(samples, printer, build.step(3)); },
                       [&] { appearance = fitAppearance(samples, printer, build.step(3)); });

  std::optional<CblGamutMapping> perceptual, saturation;
  std::optional<InversePrinter> inverse;
  tbb::parallel_invoke(
      [&] { perceptual.emplace(reference->gamut, *gamut, perceptualMapping, build.step(38)); },
      [&] { saturation.emplace(reference->gamut, *gamut, saturationMapping, build.step(39)); },
      [&] { inverse.emplace(printer, *relativeColors, *appearance); });

  const auto tableToPrinter = [&](const CblGamutMapping* mapping) {
    const auto toRgb = [&](const Vector3& encoded) {
      const Vector3 color = decodeLab(encoded);
      return inverse->rgbFor(mapping ? printer.relativeOf(mapping->map(reference->appearance.labToJab(color)))
                                     : color);
    };
    return makeColorTable(toRgb, build.step(4));
  };
  const auto toLab = [&](const Vector3& device) { return encodeLab(relativeColors->interpolate(device)); };

  CblICCProfile profile("prtr", "RGB ", "Lab ");
  profile.setTag("cprt", makeTextElement(profileCopyright));
  profile.setDescription("PrinterRGB Profile");
  profile.setTag("bkpt", makeXyzElement(printer.blackXyz));
  profile.setTag("wtpt", makeXyzElement(printer.whiteXyz));
  profile.setTag("A2B0", makeColorTable(toLab, build.step(1)));
  profile.addLinkedTag("A2B1", "A2B0");
  profile.addLinkedTag("A2B2", "A2B0");
  profile.setTag("B2A0", tableToPrinter(&*perceptual));
  profile.setTag("B2A1", tableToPrinter(nullptr));
  profile.setTag("B2A2", tableToPrinter(&*saturation));
  profile.setTag("gamt", makeGamutTable(printer, *gamut, build.step(1)));
  return profile;
}

bool hasPositiveValue(std::span<const Vector3> lab) {
  return std::ranges::any_of(lab, [](const Vector3& color) { return std::ranges::max(color) > 0; });
}

bool hasLightPatch(std::span<const Vector3> lab, double threshold) {
  return std::ranges::any_of(lab, [threshold](const Vector3& color) { return color[0] >= threshold; });
}
