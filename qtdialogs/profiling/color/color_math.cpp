/*
 * Converts XYZ to L*a*b* and back relative to connectionWhite, measures hue, and adapts colours
 * from one white to another. adaptLab joins these parts: it goes to XYZ, applies the matrix there
 * and returns.
 */
#include "qtdialogs/profiling/color/color_math.h"

#include <numbers>

namespace {

constexpr double darkLimit = 216 / 24389.0, darkSlope = 841 / 108.0, darkOffset = 16 / 116.0;

}  // namespace

Vector3 xyzToLab(const Vector3& xyz) {
  const auto curve = [&](std::size_t channel) {
    const double relative = xyz[channel] / connectionWhite[channel];
    // Both branches give 6/29 at darkLimit, so the curve has no jump. The line also accepts zero
    // and negative input, and Y = 0 gives exactly L* = 0.
    return relative >= darkLimit ? std::cbrt(relative) : darkSlope * relative + darkOffset;
  };
  const double x = curve(0), y = curve(1), z = curve(2);
  return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

Vector3 labToXyz(const Vector3& lab) {
  const double y = (lab[0] + 16) / 116;
  Vector3 xyz{y + lab[1] / 500, y, y - lab[2] / 200};
  for (std::size_t i = 0; i < 3; ++i) {
    const double cube = xyz[i] * xyz[i] * xyz[i];
    xyz[i] = connectionWhite[i] * (cube < darkLimit ? (xyz[i] - darkOffset) / darkSlope : cube);
  }
  return xyz;
}

double hueAngleOf(const Vector3& color) {
  const double angle = std::atan2(color[2], color[1]) * (180 / std::numbers::pi);
  // atan2 gives -180 to 180, so -90 becomes 270.
  return angle < 0 ? angle + 360 : angle;
}

Matrix3 bradfordAdaptation(const Vector3& sourceWhite, const Vector3& destinationWhite) {
  constexpr Matrix3 toCones{0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};
  const Vector3 from = multiplyMatrix3Vector(toCones, sourceWhite);
  const Vector3 to = multiplyMatrix3Vector(toCones, destinationWhite);
  const Matrix3 gains{to[0] / from[0], 0, 0, 0, to[1] / from[1], 0, 0, 0, to[2] / from[2]};
  // Read from the right: to cones, scale, back to XYZ. The source white lands on the destination
  // white. Its cone responses are divisors and mustn't be zero.
  return multiplyMatrix3(*invertMatrix3(toCones), multiplyMatrix3(gains, toCones));
}

Vector3 adaptLab(const Matrix3& adaptation, const Vector3& lab) {
  return xyzToLab(multiplyMatrix3Vector(adaptation, labToXyz(lab)));
}
