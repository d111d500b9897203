#pragma once

#include <array>
#include <optional>
#include <span>

using Vector2 = std::array<double, 2>;
using Vector3 = std::array<double, 3>;

// Row order.
using Matrix2 = std::array<double, 4>;
using Matrix3 = std::array<double, 9>;

/// It gives nothing when the determinant is 0.
std::optional<Matrix2> invertMatrix2(const Matrix2& matrix);
std::optional<Matrix3> invertMatrix3(const Matrix3& matrix);

Matrix2 multiplyMatrix2(const Matrix2& a, const Matrix2& b);
Matrix3 multiplyMatrix3(const Matrix3& a, const Matrix3& b);
Vector2 multiplyMatrix2Vector(const Matrix2& matrix, const Vector2& vector);
Vector3 multiplyMatrix3Vector(const Matrix3& matrix, const Vector3& vector);

/// Solves n linear equations; `matrix` holds n * n values in row order. Both arguments are used up. It
/// answers false when the system is singular; `solution` is untouched then.
bool solveLinearSystem(std::span<double> matrix, std::span<double> rightSide, std::span<double> solution);
