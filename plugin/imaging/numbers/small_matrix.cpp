#include "imaging/numbers/small_matrix.h"

#include <algorithm>
#include <cmath>
#include <vector>

std::optional<Matrix2> invertMatrix2(const Matrix2& m) {
  const double determinant = m[0] * m[3] - m[1] * m[2];
  if (determinant == 0) return std::nullopt;
  return Matrix2{m[3] / determinant, -m[1] / determinant, -m[2] / determinant, m[0] / determinant};
}

std::optional<Matrix3> invertMatrix3(const Matrix3& m) {
  const double determinant = m[0] * (m[4] * m[8] - m[7] * m[5]) - m[1] * (m[8] * m[3] - m[5] * m[6]) +
                             m[2] * (m[7] * m[3] - m[4] * m[6]);
  if (determinant == 0) return std::nullopt;
  Matrix3 inverse{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                  m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                  m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]};
  for (double& value : inverse) value /= determinant;
  return inverse;
}

Matrix2 multiplyMatrix2(const Matrix2& a, const Matrix2& b) {
  return {a[0] * b[0] + a[1] * b[2], a[0] * b[1] + a[1] * b[3], a[2] * b[0] + a[3] * b[2],
          a[2] * b[1] + a[3] * b[3]};
}

Matrix3 multiplyMatrix3(const Matrix3& a, const Matrix3& b) {
  Matrix3 product{};
  for (std::size_t row = 0; row < 9; row += 3) {
    for (std::size_t column = 0; column < 3; ++column) {
      product[row + column] = a[row] * b[column] + a[row + 1] * b[3 + column] + a[row + 2] * b[6 + column];
    }
  }
  return product;
}

Vector2 multiplyMatrix2Vector(const Matrix2& m, const Vector2& v) {
  return {m[0] * v[0] + m[1] * v[1], m[2] * v[0] + m[3] * v[1]};
}

Vector3 multiplyMatrix3Vector(const Matrix3& m, const Vector3& v) {
  return {m[0] * v[0] + m[1] * v[1] + m[2] * v[2], m[3] * v[0] + m[4] * v[1] + m[5] * v[2],
          m[6] * v[0] + m[7] * v[1] + m[8] * v[2]};
}

bool solveLinearSystem(std::span<double> matrix, std::span<double> rightSide, std::span<double> solution) {
  const std::size_t n = rightSide.size();
  if (n == 0 || matrix.size() != n * n || solution.size() != n) return false;
  const auto row = [&](std::size_t index) { return matrix.subspan(index * n, n); };

  for (std::size_t i = 0; i + 1 < n; ++i) {
    std::size_t pivot = i;
    for (std::size_t k = i + 1; k < n; ++k) {
      if (std::abs(row(k)[i]) > std::abs(row(pivot)[i])) pivot = k;
    }
    if (!(std::abs(row(pivot)[i]) >= 1e-10)) return false;
    if (pivot != i) {
      std::ranges::swap_ranges(row(i), row(pivot));
      std::swap(rightSide[i], rightSide[pivot]);
    }
    for (std::size_t k = i + 1; k < n; ++k) {
      const double factor = -row(k)[i] / row(i)[i];
      row(k)[i] = 0;
      for (std::size_t column = i + 1; column < n; ++column) row(k)[column] += factor * row(i)[column];
      rightSide[k] += factor * rightSide[i];
    }
  }
  if (row(n - 1)[n - 1] == 0) return false;

  for (std::size_t i = n; i-- > 0;) {
    double known = 0;
    for (std::size_t column = i + 1; column < n; ++column) known += row(i)[column] * solution[column];
    solution[i] = (rightSide[i] - known) / row(i)[i];
  }
  return true;
}
