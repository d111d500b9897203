#include "colormanagement/working_space.h"

#include <algorithm>
#include <cmath>

#include "imaging/small_matrix.h"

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

}  // namespace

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
  const WorkingSpace space{*gamma, *red, *green, *blue, *own};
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
