#include "imaging/numbers/vector3.h"

Matrix3 mat3RotationScale(const Vector3& from, const Vector3& to) {
  constexpr double tiny = 1e-12;
  const double fromLength = vec3Norm(from), toLength = vec3Norm(to);
  if (fromLength < tiny || toLength < tiny) return AffineMotion().matrix;

  const Vector3 u = 1 / fromLength * from, v = 1 / toLength * to, axis = vec3Cross(u, v);
  const double cosine = vec3Dot(u, v), sineSquared = vec3NormSquared(axis), scale = toLength / fromLength;
  if (sineSquared < tiny) return {scale, 0, 0, 0, scale, 0, 0, 0, scale};

  const auto [x, y, z] = axis;
  Matrix3 matrix{cosine, -z, y, z, cosine, -x, -y, x, cosine};
  for (std::size_t i = 0; i < matrix.size(); ++i)
    matrix[i] = scale * (matrix[i] + (1 - cosine) / sineSquared * axis[i / 3] * axis[i % 3]);
  return matrix;
}

AffineMotion affineFromSegments(const Vector3& head, const Vector3& tail, const Vector3& newHead,
                                const Vector3& newTail) {
  const Matrix3 matrix = mat3RotationScale(head - tail, newHead - newTail);
  return {matrix, newTail - multiplyMatrix3Vector(matrix, tail)};
}

std::optional<SpacePlane> planeFromPoints(const Vector3& a, const Vector3& b, const Vector3& c) {
  const Vector3 across = vec3Cross(b - a, c - a);
  const double length = vec3Norm(across);
  if (!(length >= 1e-10)) return std::nullopt;
  const Vector3 normal = 1 / length * across;
  return SpacePlane{normal, -vec3Dot(normal, a)};
}
