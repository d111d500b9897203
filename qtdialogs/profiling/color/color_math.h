#pragma once

#include "imaging/numbers/vector3.h"

// XYZ has Y = 1 for white, and L*a*b* is relative to the white of the profile connection space.

/// D50 as profiles have it.
constexpr Vector3 connectionWhite{0.9642, 1.0, 0.8249};

Vector3 xyzToLab(const Vector3& xyz);
Vector3 labToXyz(const Vector3& lab);

// These serve L*a*b* and the J, a, b of the appearance model alike.

inline double chromaOf(const Vector3& color) {
  return std::sqrt(color[1] * color[1] + color[2] * color[2]);
}
/// The angle runs from 0 to 360 degrees.
double hueAngleOf(const Vector3& color);
inline double colorDistance(const Vector3& a, const Vector3& b) {
  return vec3Distance(a, b);
}
/// The point of the line through `from` and `to` that has this lightness.
inline Vector3 pointAtLightness(const Vector3& from, const Vector3& to, double lightness) {
  return vec3Lerp(from, to, (lightness - from[0]) / (to[0] - from[0]));
}

/// Takes XYZ under one white to XYZ under another.
Matrix3 bradfordAdaptation(const Vector3& sourceWhite, const Vector3& destinationWhite);
/// Sends L*a*b* through such a matrix.
Vector3 adaptLab(const Matrix3& adaptation, const Vector3& lab);

/// Rises from 0 to 1 and is flat at both ends.
inline double easeInAndOut(double share) {
  return (3 - 2 * share) * share * share;
}
