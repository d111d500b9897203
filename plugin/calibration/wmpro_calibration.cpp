/*
 * Makes a colour profile from a photographed wmPro target. The measured patches are joined with
 * their reference values, the greys and the light are checked, and for camera raw data the
 * measurements are also corrected in place. The remaining samples feed two colour models, which
 * together fill the profile's grid. Doubts go to the caller's callback, and a refusal ends the run
 * without a profile.
 */
#include <algorithm>
#include <cmath>

#include "calibration/calibration_run.h"
#include "calibration/color_fit.h"
#include "colormanagement/lab/lab_tables.h"

namespace {

// The last two are indices, not counts: the chart has 10 rows and 14 columns, and its rim is row
// 0, row 9, column 0 and column 13.
constexpr std::size_t green = 1, lastRow = 9, lastColumn = 13;
/// The grid's axes have this gamma, since linear values would leave too few nodes for the shadows.
constexpr double outputGamma = 3;

/// A patch that the reference has. Red, green and blue are linear.
struct Patch {
  // Only the measured values change after the patches are collected; the other colours stay those
  // of the reference.
  std::size_t row, column;
  Vector3 measured, xyz, lab, rgb;
};
using Patches = std::vector<Patch>;

Patches patchesOf(const PatchMeasures& measures, const It8ReferenceData& reference, const Matrix3& xyzToRgb) {
  Patches patches;
  for (const TargetWindow& window : targetWindows(TargetKind::wmPro)) {
    const It8PatchEntry& entry = reference.patches[window.row][window.column];
    if (!entry.isPresent) continue;
    // The reference counts to 100, the fit to 1: a Y of 50 becomes 0.5.
    const Vector3 xyz{entry.xyz[0] / 100, entry.xyz[1] / 100, entry.xyz[2] / 100};
    patches.push_back({window.row, window.column, measures[window.row][window.column].mean, xyz,
                       reference.hasLab ? entry.lab : labOfXyz(xyz), multiplyMatrix3Vector(xyzToRgb, xyz)});
  }
  return patches;
}

bool isGrey(const Vector3& lab, double tolerance) {
  return std::abs(lab[1]) < tolerance && std::abs(lab[2]) < tolerance;
}

/// Charts of this size come in two designs. Each has its own places for the greys from dark to light, and its
/// own grey around the rim.
struct ChartDesign {
  // Pairs of row and column. The order matters, because both the reference and the photograph are
  // tested for rising along it.
  std::vector<std::pair<std::size_t, std::size_t>> greyAxis;
  double tolerance;
  double rimFrom, rimTo;  ///< L*
};

std::vector<ChartDesign> chartDesigns() {
  ChartDesign inRow{{}, 5, 72, 78}, zigzag{{}, 2, 48, 54};
  for (std::size_t column = 12; column >= 2; --column) inRow.greyAxis.emplace_back(lastRow, column);
  // This alternates between two rows that run in opposite directions: (5,4), (4,9), (5,5), (4,8)
  // and so on to (5,9), (4,4).
  for (std::size_t step = 0; step < 6; ++step) {
    zigzag.greyAxis.emplace_back(5, 4 + step);
    zigzag.greyAxis.emplace_back(4, 9 - step);
  }
  return {inRow, zigzag};
}

/// The result is empty when the reference has no rising greys at the design's places.
std::vector<const Patch*> findIt8GreyAxis(const Patches& patches, const ChartDesign& design) {
  // The pointers lead into the caller's vector, so patches may be changed in place while the axis
  // is in use, but not added or removed.
  std::vector<const Patch*> axis;
  for (const auto& place : design.greyAxis) {
    const auto patch =
        std::ranges::find(patches, place, [](const Patch& each) { return std::pair(each.row, each.column); });
    if (patch == patches.end() || !isGrey(patch->lab, design.tolerance)) return {};
    if (patch->lab[0] < 0 || (!axis.empty() && patch->lab[0] <= axis.back()->lab[0])) return {};
    axis.push_back(&*patch);
  }
  return axis;
}

// The reference already rises here; this asks the same of the photograph. Equal neighbours fail
// too, so greens of 0.2, 0.2, 0.3 don't count as rising.
bool checkGreyAxisRising(const std::vector<const Patch*>& axis) {
  return std::ranges::adjacent_find(axis, std::greater_equal(),
                                    [](const Patch* patch) { return patch->measured[green]; }) == axis.end();
}

/// Tells how much light falls on the grey patches around the rim, by column and row.
DoubleTable measureIllumination(const Patches& patches, const ChartDesign& design) {
  DoubleTable light(2);
  for (const Patch& patch : patches) {
    const bool isRimGrey =
        patch.lab[0] > design.rimFrom && patch.lab[0] < design.rimTo && isGrey(patch.lab, design.tolerance);
    // The quotient compares the photographed green with the expected one, so the patch's own
    // lightness drops out: 0.3 measured for 0.4 expected gives 0.75. Values of zero or less would
    // make it meaningless.
    if (isRimGrey && patch.rgb[green] > 0 && patch.measured[green] > 0)
      light.appendDoubleRow(Vector2{double(patch.column), double(patch.row)},
                            patch.measured[green] / patch.rgb[green]);
  }
  return light;
}

// The darkest place must have at least 85% of the brightest: with 0.8 as the most, 0.7 passes and
// 0.67 doesn't. An empty table passes, since the least then stays infinite.
bool checkIllumination(const DoubleTable& light) {
  double least = HUGE_VAL, most = 0;
  for (int i = 0; i < light.rows(); ++i) {
    least = std::min(least, light.observed(i));
    most = std::max(most, light.observed(i));
  }
  return least >= 0.85 * most;
}

// A surface fitted to greys on some sides only would have to guess the light on the others. A
// corner patch counts for two sides.
bool reachesAllSides(const DoubleTable& light) {
  std::array<bool, 4> sides{};
  for (int i = 0; i < light.rows(); ++i) {
    const double column = light.inputsOf(i)[0], row = light.inputsOf(i)[1];
    sides = {sides[0] || column == 0, sides[1] || column == lastColumn, sides[2] || row == 0,
             sides[3] || row == lastRow};
  }
  return std::ranges::count(sides, true) == 4;
}

// Fits a smooth surface to the light and divides it out, keeping the mean level. With a mean of
// 0.6, a patch where the surface gives 0.5 is multiplied by 1.2. Without greys on all sides or
// without a solution, nothing changes.
void evenOutLight(Patches& patches, const DoubleTable& light) {
  PolynomialModel model(0, 2, 2);
  if (!reachesAllSides(light) || !solveLeastSquares(model, light)) return;
  double mean = 0;
  for (int i = 0; i < light.rows(); ++i) mean += light.observed(i) / light.rows();
  for (Patch& patch : patches) {
    const double here = evaluatePolynomialModel(model, Vector2{double(patch.column), double(patch.row)});
    // Where the surface falls near or below zero, the division would give huge or negative values.
    if (here < mean / 100) continue;
    for (double& value : patch.measured) value *= mean / here;
  }
}

void multiplyAll(Patches& patches, const Vector3& gains) {
  for (Patch& patch : patches)
    std::ranges::transform(patch.measured, gains, patch.measured.begin(), std::multiplies());
}

void balanceGreyToReference(Patches& patches, const std::vector<const Patch*>& axis) {
  Vector3 gains{};
  for (const Patch* patch : axis) {
    if (std::ranges::min(patch->measured) <= 0 || std::ranges::min(patch->rgb) <= 0) continue;
    // The weight is the reference's Y, so light greys count for more than dark ones, where small
    // errors make large quotients.
    for (std::size_t i = 0; i < 3; ++i) gains[i] += patch->xyz[1] * patch->rgb[i] / patch->measured[i];
  }
  // Dividing by green's gain leaves green and thus the exposure alone. If no grey was usable, the
  // gains are still zero and nothing is changed.
  if (std::ranges::min(gains) > 0)
    multiplyAll(patches, {gains[0] / gains[green], 1, gains[2] / gains[green]});
}

/// Goes by the lightest patch inside the rim.
void normalizeExposure(Patches& patches) {
  double lightest = 0, factor = 1;
  for (const Patch& patch : patches) {
    const bool isInside =
        patch.row > 0 && patch.row < lastRow && patch.column > 0 && patch.column < lastColumn;
    if (!isInside || patch.measured[green] <= 0 || patch.rgb[green] <= lightest) continue;
    lightest = patch.rgb[green];
    // If the lightest patch should have 0.8 in green but was measured at 0.4, the factor is 2.
    // With no usable patch it stays 1.
    factor = lightest / patch.measured[green];
  }
  multiplyAll(patches, {factor, factor, factor});
}

/// Checks the photograph and, for a camera's own data, takes its light out of the measurements.
bool prepare(Patches& patches, bool isCameraRaw, const AskAboutDoubt& goesOn) {
  for (const ChartDesign& design : chartDesigns()) {
    const std::vector<const Patch*> axis = findIt8GreyAxis(patches, design);
    // The first design whose greys the reference has decides; the next is tried only when this one
    // doesn't match.
    if (axis.empty()) continue;
    if (!checkGreyAxisRising(axis) && !goesOn(TargetDoubt::unevenGreys)) return false;
    const DoubleTable light = measureIllumination(patches, design);
    if (!checkIllumination(light) && !goesOn(TargetDoubt::unevenLight)) return false;
    if (isCameraRaw) {
      // The order counts: the balance reads the evened greys through the axis pointers, and the
      // exposure comes last, with one factor for all channels, which keeps the balance.
      evenOutLight(patches, light);
      balanceGreyToReference(patches, axis);
      normalizeExposure(patches);
    }
    return true;
  }
  // The answer makes no difference here, as there is no axis to go on with.
  goesOn(TargetDoubt::noGreyAxis);
  return false;
}

// Turns a level with the picture's gamma into the grid's coordinate. For gamma 2.2, level 128 is
// raised to 2.2 / 3 and lands at about 0.603 of the full scale, while 0 and 255 keep the ends.
std::vector<std::uint16_t> makeExportToneTable(double pictureGamma) {
  std::vector<std::uint16_t> table(256);
  for (std::size_t i = 0; i < table.size(); ++i)
    table[i] = std::uint16_t(std::lround(65535 * std::pow(double(i) / 255, pictureGamma / outputGamma)));
  return table;
}

}  // namespace

std::optional<FittedProfile> runWmProCalibration(const TargetPicture& picture, const Quad& target,
                                                 const It8ReferenceData& reference,
                                                 const CalibrationSettings& settings,
                                                 const AskAboutDoubt& goesOn) {
  const auto measures = measureTargetPatches(picture, target, TargetKind::wmPro, settings.gamma);
  const auto xyzToRgb = invertMatrix3(settings.workingPrimaries.toXyz());
  if (!measures || !xyzToRgb || !reference.hasXyz) return {};
  if (!arePatchesEven(*measures, reference, TargetKind::wmPro, 0.0001, 0.001) &&
      !goesOn(TargetDoubt::unevenPatches))
    return {};
  Patches patches = patchesOf(*measures, reference, *xyzToRgb);
  if (!prepare(patches, settings.isCameraRaw, goesOn)) return {};

  std::vector<ColorSample> samples;
  for (const Patch& patch : patches) {
    // A patch is left out if its weakest channel is at most a tenth of one level of 255.
    if (std::ranges::min(patch.measured) * 255 > 0.1) samples.push_back({patch.measured, patch.xyz});
  }
  const auto exact = ColorModel::fitColorModels(samples, 3), calm = ColorModel::fitColorModels(samples, 2);
  if (!exact || !calm) return {};
  FittedProfile profile{
      .grid = fillCalibrationGrid(*exact, *calm, {.gamma = outputGamma, .isCameraGrid = true}),
      .options = {},
      .meanDeltaE = fitMeanDeltaE(*exact, samples)};
  profile.options.gamma = settings.gamma;
  profile.options.inputTables.fill(makeExportToneTable(settings.gamma));
  return profile;
}
