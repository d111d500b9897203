#include "colormanagement/working_space.h"

#include <algorithm>
#include <cmath>

#include "colormanagement/lab/lab_curve.h"
#include "colormanagement/lcms_handles.h"
#include "imaging/numbers/small_matrix.h"

namespace {

std::optional<Chromaticity> chromaticityOf(const Vector3& xyz) {
  const double sum = xyz[0] + xyz[1] + xyz[2];
  if (!(sum > 0) || !std::isfinite(sum)) return std::nullopt;
  return Chromaticity{xyz[0] / sum, xyz[1] / sum};
}

bool isUsable(const WorkingSpace& space) {
  return std::isfinite(space.gamma) && space.gamma > 0 && computeWorkingMatrix(space);
}

/// Rounded to four decimals.
double fromFixed(std::int32_t value) {
  return double((std::int64_t(value) * 10000 + 32767) / 65536) / 10000;
}

using Curves = decltype(WorkingSpace::curves);
constexpr int curveSteps = 4096;

/// It gives nothing when a curve is missing or doesn't rise.
Curves readCurves(const CblIcmProfile& profile) {
  constexpr std::array tags{cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
  const LcmsProfile opened = openColorProfile(profile);
  Curves curves;
  for (std::size_t channel = 0; channel < tags.size(); ++channel) {
    const auto* curve = static_cast<const cmsToneCurve*>(cmsReadTag(opened.get(), tags[channel]));
    if (!curve) return {};
    float highest = 0;
    for (int i = 0; i <= curveSteps; ++i) {
      highest = std::min(std::max(highest, cmsEvalToneCurveFloat(curve, float(i) / curveSteps)), 1.0f);
      curves[channel].push_back(highest);
    }
    if (curves[channel].front() == highest) return {};
  }
  return curves;
}

bool followsGamma(const std::vector<float>& curve, double gamma) {
  constexpr double invisibleLightness = 0.3;
  for (std::size_t i = 0; i < curve.size(); i += 16) {
    const double difference = labCurve<double>(curve[i]) - labCurve(std::pow(double(i) / curveSteps, gamma));
    if (116 * std::abs(difference) > invisibleLightness) return false;
  }
  return true;
}

}  // namespace

double WorkingSpace::decode(std::size_t channel, double sample) const {
  const std::vector<float>& curve = curves[channel];
  if (curve.empty()) return std::pow(sample, gamma);
  const double place = std::clamp(sample, 0.0, 1.0) * double(curve.size() - 1);
  const std::size_t below = std::min(std::size_t(place), curve.size() - 2);
  return std::lerp(double(curve[below]), double(curve[below + 1]), place - double(below));
}

double WorkingSpace::encode(std::size_t channel, double linear) const {
  const std::vector<float>& curve = curves[channel];
  if (curve.empty()) return std::pow(linear, 1 / gamma);
  const auto above = std::lower_bound(curve.begin(), curve.end(), linear);
  if (above == curve.begin()) return 0;
  if (above == curve.end()) return 1;
  return (double(above - curve.begin()) - (*above - linear) / (*above - above[-1])) /
         double(curve.size() - 1);
}

std::optional<Matrix3> computeWorkingMatrix(const WorkingSpace& space) {
  const auto xyz = [](const Chromaticity& color) { return Vector3{color.x, color.y, 1 - color.x - color.y}; };
  const Vector3 white = xyz(space.white);
  Matrix3 matrix = RgbPrimaries{xyz(space.red), xyz(space.green), xyz(space.blue)}.toXyz();
  const auto inverse = invertMatrix3(matrix);
  if (!inverse) return std::nullopt;
  const Vector3 amounts = multiplyMatrix3Vector(*inverse, white);
  for (std::size_t i = 0; i < matrix.size(); ++i) matrix[i] *= amounts[i % 3];

  // Every space in use keeps far from these limits, and they save the arithmetic with integers from
  // overflows.
  const auto isBetween = [](double low, double high) {
    return [=](double value) { return value >= low && value <= high; };
  };
  const bool isUsual = std::ranges::all_of(white, isBetween(0.05, 1)) &&
                       std::ranges::all_of(matrix, isBetween(-0.2, 1.5)) && invertMatrix3(matrix);
  return isUsual ? std::optional(matrix) : std::nullopt;
}

std::optional<WorkingSpace> readWorkingSpaceFromProfile(const CblIcmProfile& profile) {
  const auto gamma = readProfileGamma(profile);
  const auto primaries = readProfilePrimaries(profile);
  const auto white = readProfileWhite(profile);
  if (!gamma || !primaries || !white) return std::nullopt;

  // Profiles keep their primaries as they look under D50.
  const auto underOwnWhite = [&](const Vector3& xyz) {
    return chromaticityOf({xyz[0] * (*white)[0] / d50White[0], xyz[1] * (*white)[1] / d50White[1],
                           xyz[2] * (*white)[2] / d50White[2]});
  };
  const auto red = underOwnWhite(primaries->red), green = underOwnWhite(primaries->green),
             blue = underOwnWhite(primaries->blue), own = chromaticityOf(*white);
  if (!red || !green || !blue || !own) return std::nullopt;
  WorkingSpace space{*gamma, *red, *green, *blue, *own, readCurves(profile)};
  if (std::ranges::all_of(space.curves, [&](const auto& curve) { return followsGamma(curve, *gamma); }))
    space.curves = {};
  return isUsable(space) ? std::optional(space) : std::nullopt;
}

std::optional<WorkingSpace> readWorkingSpaceFromHostMonitor(const HostMonitor& monitor) {
  const WorkingSpace space{fromFixed(monitor.gamma),
                           {fromFixed(monitor.redX), fromFixed(monitor.redY)},
                           {fromFixed(monitor.greenX), fromFixed(monitor.greenY)},
                           {fromFixed(monitor.blueX), fromFixed(monitor.blueY)},
                           {fromFixed(monitor.whiteX), fromFixed(monitor.whiteY)}};
  return isUsable(space) ? std::optional(space) : std::nullopt;
}

WorkingSpace setupWorkingSpace(const CblIcmProfile& workingProfile, const HostMonitor& monitor) {
  if (const auto space = readWorkingSpaceFromProfile(workingProfile)) return *space;
  return readWorkingSpaceFromHostMonitor(monitor).value_or(WorkingSpace{});
}
