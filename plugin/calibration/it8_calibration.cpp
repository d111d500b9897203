/*
 * Turns the scan of an IT8 target and its reference values into a profile: input curves, a colour
 * grid and the mean error of the fit. The target is measured twice, first to learn the gamma of
 * the scan and then with samples raised to suit the wanted gamma. A first cubic model yields the
 * grey curves; the samples pass through these before the final models are fitted, so the grid is
 * valid only behind the curves. Any check that fails on the way ends the run without a profile.
 */
#include <algorithm>
#include <cmath>

#include "calibration/calibration_run.h"
#include "calibration/color_fit.h"
#include "imaging/numbers/curve_points.h"

namespace {

constexpr std::size_t greyRow = It8Calibration::rows - 1;
constexpr double worstMeanDeltaE = 6;

using GreyCurves = std::array<CurvePoints, 3>;

Vector3 xyzOf(const It8PatchEntry& patch) {
  return {patch.xyz[0] / 100, patch.xyz[1] / 100, patch.xyz[2] / 100};
}

/// The gamma of the samples, which the options need not know: many scanners write linear values. A light and
/// a middle grey tell.
double gammaOfScan(const PatchMeasures& measures, const It8ReferenceData& reference) {
  // The quotient of two logarithms: if the true Y falls by a factor of 4 while the scanned green
  // falls by 2, gamma is 2. Equal greens would divide by 0, and such a result that isn't finite
  // counts as linear.
  constexpr std::size_t green = 1, light = 0, middle = 11;
  const auto& known = reference.patches[greyRow];
  const auto& found = measures[greyRow];
  const double gamma = std::log(known[light].xyz[1] / known[middle].xyz[1]) /
                       std::log(found[light].mean[green] / found[middle].mean[green]);
  return std::isfinite(gamma) ? std::clamp(gamma, 0.4, 5.0) : 1;
}

/// The darkest steps drown in noise and aren't looked at.
bool isGreyScaleFalling(const PatchMeasures& measures, bool limitGammaSlope) {
  const auto steps = std::span(measures[greyRow]).first(limitGammaSlope ? 17 : 20);
  constexpr double resolution = 1.0 / 16384;
  // The search looks for a pair in which some channel rises by more than the resolution. Equal
  // neighbours pass, as does a rise of 0.00005, since 1 / 16384 is about 0.00006.
  return std::ranges::adjacent_find(steps, [](const PatchMeasure& lighter, const PatchMeasure& darker) {
           return !std::ranges::equal(lighter.mean, darker.mean,
                                      [](double a, double b) { return a + resolution >= b; });
         }) == steps.end();
}

std::vector<ColorSample> samplesOf(const PatchMeasures& measures, const It8ReferenceData& reference) {
  std::vector<ColorSample> samples;
  for (const TargetWindow& window : targetWindows(TargetKind::it8)) {
    const It8PatchEntry& patch = reference.patches[window.row][window.column];
    // The parser lets some patches of the upper right corner be missing; those must not enter the
    // fit as colours of 0.
    if (patch.isPresent) samples.push_back({measures[window.row][window.column].mean, xyzOf(patch)});
  }
  return samples;
}

/// They take each grey step to where the model gives its true colour.
GreyCurves buildGreyCurvesFromModels(const ColorModel& model, const PatchMeasures& measures,
                                     const It8ReferenceData& reference, bool limitGammaSlope) {
  constexpr std::size_t invertedSteps = 17;
  It8Calibration state;
  state.isMeasured = state.hasLab = true;
  state.reference = reference.patches;
  for (std::size_t step = 0; step < It8Calibration::columns; ++step) {
    const Vector3& measured = state.measured[greyRow][step] = measures[greyRow][step].mean;
    // Darker steps keep their measured values instead of being inverted through the model.
    state.linearised[greyRow][step] =
        step < invertedSteps ? model.invert(xyzOf(reference.patches[greyRow][step]), measured) : measured;
  }
  constexpr int levels = 16384;
  GreyCurves curves;
  for (int color = 0; color < 3; ++color) {
    for (const DoublePoint point : greyStepCurvePoints(state, levels, levels, color, limitGammaSlope)) {
      curves[std::size_t(color)].xs.push_back(point.x / levels);
      // Inversion may leave the range, and tableOf later scales to 16 bits, where a value outside
      // 0 to 1 wouldn't fit.
      curves[std::size_t(color)].ys.push_back(std::clamp(point.y / levels, 0.0, 1.0));
    }
  }
  return curves;
}

/// The curve takes samples that were raised to `power`.
std::vector<std::uint16_t> tableOf(const CurvePoints& curve, double power) {
  std::vector<std::uint16_t> table(256);
  for (std::size_t i = 0; i < table.size(); ++i)
    table[i] =
        std::uint16_t(std::lround(65535 * interpolateCurvePoints(curve, std::pow(double(i) / 255, power))));
  return table;
}

}  // namespace

std::optional<FittedProfile> runIt8Calibration(const TargetPicture& picture, const Quad& target,
                                               const It8ReferenceData& reference,
                                               const CalibrationSettings& settings) {
  if (!reference.hasXyz || !reference.hasLab) return {};
  const auto asScanned = measureTargetPatches(picture, target, TargetKind::it8);
  if (!asScanned) return {};
  // The fit and the grid count on nodes that look evenly spaced.
  const double power = gammaOfScan(*asScanned, reference) / settings.gamma;
  const auto measures = measureTargetPatches(picture, target, TargetKind::it8, power);
  if (!measures || !isGreyScaleFalling(*measures, settings.limitGammaSlope) ||
      !arePatchesEven(*measures, reference, TargetKind::it8, 0.001, 0.01)) {
    return {};
  }

  std::vector<ColorSample> samples = samplesOf(*measures, reference);
  const auto first = ColorModel::fitColorModels(samples, 3);
  if (!first) return {};
  const GreyCurves curves = buildGreyCurvesFromModels(*first, *measures, reference, settings.limitGammaSlope);
  // Each channel goes through its own curve, in place. From here on the samples hold curve output,
  // which is what both final models and the grid take as device values.
  for (ColorSample& sample : samples)
    std::ranges::transform(curves, sample.device, sample.device.begin(), interpolateCurvePoints);
  const auto exact = ColorModel::fitColorModels(samples, 3), calm = ColorModel::fitColorModels(samples, 2);
  if (!exact || !calm) return {};

  FittedProfile profile{.grid = {}, .options = {}, .meanDeltaE = fitMeanDeltaE(*exact, samples)};
  // Negated on purpose: a NaN fails the comparison and is refused too.
  if (!(profile.meanDeltaE < worstMeanDeltaE)) return {};
  profile.grid = fillCalibrationGrid(*exact, *calm, {.gamma = settings.gamma});
  profile.options.gamma = settings.gamma;
  // The tables include the power, so they take the samples of a scan as they are.
  std::ranges::transform(curves, profile.options.inputTables.begin(),
                         [power](const CurvePoints& curve) { return tableOf(curve, power); });
  return profile;
}
