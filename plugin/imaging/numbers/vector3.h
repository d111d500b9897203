#pragma once

#include <cmath>
#include <optional>

#include "imaging/numbers/small_matrix.h"

// Points, directions, planes and motions in a space of three dimensions, such as a colour space.

inline Vector3 operator+(const Vector3& u, const Vector3& v) {
  return {u[0] + v[0], u[1] + v[1], u[2] + v[2]};
}
inline Vector3 operator-(const Vector3& u, const Vector3& v) {
  return {u[0] - v[0], u[1] - v[1], u[2] - v[2]};
}
inline Vector3 operator*(double factor, const Vector3& v) {
  return {factor * v[0], factor * v[1], factor * v[2]};
}

inline double vec3Dot(const Vector3& u, const Vector3& v) {
  return u[0] * v[0] + u[1] * v[1] + u[2] * v[2];
}
inline Vector3 vec3Cross(const Vector3& u, const Vector3& v) {
  return {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
}
inline double vec3NormSquared(const Vector3& v) {
  return vec3Dot(v, v);
}
inline double vec3Norm(const Vector3& v) {
  return std::sqrt(vec3NormSquared(v));
}
inline double vec3DistanceSquared(const Vector3& u, const Vector3& v) {
  return vec3NormSquared(u - v);
}
inline double vec3Distance(const Vector3& u, const Vector3& v) {
  return vec3Norm(u - v);
}
inline bool vec3IsFinite(const Vector3& v) {
  return std::isfinite(v[0]) && std::isfinite(v[1]) && std::isfinite(v[2]);
}

inline Vector3 vec3Lerp(const Vector3& from, const Vector3& to, double share) {
  return from + share * (to - from);
}
/// Goes `length` from `from` in the direction of `to`, and stays where it is when both are the same point.
inline Vector3 vec3StepToward(const Vector3& from, const Vector3& to, double length) {
  const double distance = vec3Distance(from, to);
  return distance > 0 ? vec3Lerp(from, to, length / distance) : from;
}

/// Turns the direction of `from` into that of `to` and scales by the ratio of their lengths. Opposite
/// directions are only scaled.
Matrix3 mat3RotationScale(const Vector3& from, const Vector3& to);

struct AffineMotion {
  Matrix3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
  Vector3 offset{};

  Vector3 operator()(const Vector3& point) const { return multiplyMatrix3Vector(matrix, point) + offset; }
};

/// Turns, scales and shifts so that `head` goes to `newHead` and `tail` to `newTail`.
AffineMotion affineFromSegments(const Vector3& head, const Vector3& tail, const Vector3& newHead,
                                const Vector3& newTail);

struct SpacePlane {
  Vector3 normal{};
  double offset = 0;
};

/// The normal is (b - a) x (c - a) with length 1. Three points on a line give no plane.
std::optional<SpacePlane> planeFromPoints(const Vector3& a, const Vector3& b, const Vector3& c);

/// The distance from the plane, which is positive on the side of its normal.
inline double planeValue(const SpacePlane& plane, const Vector3& point) {
  return vec3Dot(plane.normal, point) + plane.offset;
}
