/*
 * Turns a camera's record and the user's settings into the matrix that develops its pictures.
 * Temperature and tint on one side and channel gains on the other describe the same balance, and
 * whichever is set, the other is derived from it. Both ways go through the gains that the camera
 * needs for the white of a temperature. The matrix then joins gains, exposure, camera colours and
 * working space.
 */
#include "cameraraw/camera_model.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Limits = RawDevelopmentSettings;

constexpr Matrix3 identity{1, 0, 0, 0, 1, 0, 0, 0, 1};

Matrix3 diagonal(double first, double second, double third) {
  return {first, 0, 0, 0, second, 0, 0, 0, third};
}

// A matrix without an inverse counts as no conversion, so callers need no failure path.
Matrix3 inverseOf(const Matrix3& matrix) {
  return invertMatrix3(matrix).value_or(identity);
}

// The sum is 1 instead of Y. That will do here, since only quotients of the result are used.
Vector3 xyzOf(const Chromaticity& color) {
  return {color.x, color.y, 1 - color.x - color.y};
}

/// Krystek's approximation.
Chromaticity blackBodyWhite(double t) {
  const double u = (0.860117757 + 1.54118254e-4 * t + 1.28641212e-7 * t * t) /
                   (1 + 8.42420235e-4 * t + 7.08145163e-7 * t * t);
  const double v = (0.317398726 + 4.22806245e-5 * t + 4.20481691e-8 * t * t) /
                   (1 - 2.89741816e-5 * t + 1.61456053e-7 * t * t);
  // Leads from the u and v of CIE 1960 to x and y.
  const double divisor = 2 * u - 8 * v + 4;
  return {3 * u / divisor, 2 * v / divisor};
}

/// The CIE's series D.
Chromaticity daylightWhite(double temperature) {
  const double r = 1000 / temperature;
  const double x = temperature <= 7000 ? 0.244063 + r * (0.09911 + r * (2.9678 - r * 4.6070))
                                       : 0.237040 + r * (0.24748 + r * (1.9018 - r * 2.0064));
  return {x, -3 * x * x + 2.87 * x - 0.275};
}

/// Lamps glow like a black body; daylight is a little greener.
Chromaticity whiteOfTemperature(double temperature) {
  constexpr double lamps = 4000, daylight = 5000;
  // Between 4000 and 5000 K the two whites are blended, half and half at 4500 K, so the balance
  // doesn't jump. Daylight isn't asked for below 4000 K, where its formula doesn't hold.
  const double share = std::clamp((temperature - lamps) / (daylight - lamps), 0.0, 1.0);
  const Chromaticity warm = blackBodyWhite(temperature), cool = daylightWhite(std::max(temperature, lamps));
  return {std::lerp(warm.x, cool.x, share), std::lerp(warm.y, cool.y, share)};
}

/// It converts linear values; white stays white, by Bradford's adaptation.
Matrix3 sRgbToSpace(const WorkingSpace& space) {
  constexpr Matrix3 toCones{0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};
  // Scales the cone responses so that the space's white gives 1, 1, 1. Going in by one such matrix
  // and out by the inverse of another therefore takes white to white.
  const auto conesOf = [&](const Matrix3& toXyz) {
    const Matrix3 cones = multiplyMatrix3(toCones, toXyz);
    const Vector3 white = multiplyMatrix3Vector(cones, {1, 1, 1});
    return multiplyMatrix3(diagonal(1 / white[0], 1 / white[1], 1 / white[2]), cones);
  };
  const auto target = computeWorkingMatrix(space);
  if (!target) return identity;
  return multiplyMatrix3(inverseOf(conesOf(*target)), conesOf(*computeWorkingMatrix(sRgbSpace())));
}

BalanceGains limited(BalanceGains gains) {
  return {std::clamp(gains.red, Limits::lowestGain, Limits::highestGain),
          std::clamp(gains.blue, Limits::lowestGain, Limits::highestGain)};
}

}  // namespace

WorkingSpace sRgbSpace() {
  return {.gamma = 2.2, .red = {0.64, 0.33}, .green = {0.3, 0.6}, .blue = {0.15, 0.06}};
}

CblCameraModel::CblCameraModel(RawCameraRecord camera, const RawDevelopmentSettings& settings)
    : camera_(std::move(camera)), settings_(settings) {}

CblCameraModel::CblCameraModel(RawCameraRecord camera) : camera_(std::move(camera)) {
  // This goes through the setter, so that temperature and tint are filled in too.
  setGains(camera_.hasAsShot ? camera_.asShot : camera_.daylight, BalanceKind::asShot);
}

BalanceGains CblCameraModel::gainsOfTemperature(double temperature) const {
  const Matrix3 cameraToXyz = multiplyMatrix3(*computeWorkingMatrix(sRgbSpace()), camera_.matrix);
  Vector3 answer = multiplyMatrix3Vector(inverseOf(cameraToXyz), xyzOf(whiteOfTemperature(temperature)));
  // By some matrices the reddest light has less than no blue.
  for (double& channel : answer) channel = std::max(channel, 0.01);
  // A light that gives half as much red as green needs twice daylight's red gain.
  return {camera_.daylight.red * answer[1] / answer[0], camera_.daylight.blue * answer[1] / answer[2]};
}

void CblCameraModel::setTemperature(double temperature, double tint) {
  settings_.balance = BalanceKind::byHand;
  settings_.temperature = std::clamp(temperature, Limits::lowestTemperature, Limits::highestTemperature);
  settings_.tint = std::clamp(tint, Limits::lowestTint, Limits::highestTint);
  const BalanceGains gains = gainsOfTemperature(settings_.temperature);
  // Green stays at 1 while red and blue both grow with the tint, which is what makes the picture
  // more magenta.
  settings_.gains = limited({gains.red * settings_.tint, gains.blue * settings_.tint});
}

void CblCameraModel::setGains(BalanceGains gains, BalanceKind kind) {
  gains = limited(gains);
  double low = Limits::lowestTemperature, high = Limits::highestTemperature;
  // Tint multiplies both gains, so their quotient depends on temperature alone. Blue over red
  // falls as the temperature rises: a quotient that is still too high means the middle is too
  // cold. Gains beyond the range end at its edge.
  while (high - low > 0.01) {
    const double middle = std::midpoint(low, high);
    const BalanceGains there = gainsOfTemperature(middle);
    (there.blue / there.red > gains.blue / gains.red ? low : high) = middle;
  }
  const BalanceGains plain = gainsOfTemperature(low);
  // The product of the gains holds the tint squared. Plain gains of 2 and 1.5 against 3 and 2.25
  // give the root of 6.75 / 3, which is 1.5.
  const double tint = std::sqrt(gains.red * gains.blue / (plain.red * plain.blue));
  settings_.balance = kind;
  settings_.gains = gains;
  settings_.temperature = low;
  settings_.tint = std::clamp(tint, Limits::lowestTint, Limits::highestTint);
}

CameraColors CblCameraModel::getDevelopmentMatrix(const WorkingSpace& space) const {
  const auto [red, blue] = settings_.gains;
  // The smallest gain is brought to 1 before exposure, so no channel is darkened and a clipped one
  // still reaches white. Gains of 2 and 0.8 give factors of 2.5, 1.25 and 1.
  const double scale = std::exp2(settings_.exposure) / std::min({red, 1.0, blue});
  CameraColors colors;
  colors.clipLevel = camera_.whiteLevel;
  colors.matrix = diagonal(red * scale, scale, blue * scale);
  // The gains stand on the right because they apply to the camera's own channels, before these are
  // mixed.
  if (camera_.hasValidCameraProfile)
    colors.matrix = multiplyMatrix3(multiplyMatrix3(sRgbToSpace(space), camera_.matrix), colors.matrix);
  // Beyond this the sums of a pixel would overflow; no picture is left long before.
  constexpr double largestFactor = 3000;
  for (double& factor : colors.matrix) factor = std::clamp(factor, -largestFactor, largestFactor);
  return colors;
}

// ISO 400 gives 4. Anything up to 100 gives 1, and from 6400 on it stays at 64.
double CblCameraModel::cameraNoiseFactor() const {
  return std::clamp(camera_.iso / 100, 1.0, 64.0);
}
