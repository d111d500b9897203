/*
 * Converts planes of floats between linear RGB, XYZ and L*a*b*, row by row in parallel. The
 * constructor derives two matrices and the white from the primaries, and the const methods only
 * read them. XYZ is the middle station: `rgbToLab` and `labToRgb` make two passes over the same
 * rows, with XYZ stored there in between.
 */
#include "colormanagement/lab/lab_converter.h"

#include "colormanagement/lab/lab_curve.h"
#include "imaging/numbers/small_matrix.h"
#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "platform/data_error.h"

namespace {

/// The three channels of a row.
struct Planes {
  Planes(ImageView<float> rows, int y)
      : first(rows.plane(y, 0).data()),
        second(rows.plane(y, 1).data()),
        third(rows.plane(y, 2).data()),
        width(std::size_t(rows.width)) {}
  float *first, *second, *third;
  std::size_t width;
};
using Matrix = std::array<float, 9>;
using White = std::array<float, 3>;

BL_ROW_KERNEL void mix(const Matrix& m, const Planes& row) {
  for (std::size_t x = 0; x < row.width; ++x) {
    // All three are read first, because the results overwrite them.
    const float a = row.first[x], b = row.second[x], c = row.third[x];
    row.first[x] = m[0] * a + m[1] * b + m[2] * c;
    row.second[x] = m[3] * a + m[4] * b + m[5] * c;
    row.third[x] = m[6] * a + m[7] * b + m[8] * c;
  }
}

BL_ROW_KERNEL void toLab(const White& white, const Planes& row) {
  for (std::size_t x = 0; x < row.width; ++x) {
    const float fx = labCurve(row.first[x] / white[0]), fy = labCurve(row.second[x] / white[1]),
                fz = labCurve(row.third[x] / white[2]);
    // White has 1 for each of the three, which gives a lightness of 100 and no chroma.
    row.first[x] = 116 * fy - 16;
    row.second[x] = 500 * (fx - fy);
    row.third[x] = 200 * (fy - fz);
  }
}

BL_ROW_KERNEL void fromLab(const White& white, const Planes& row) {
  for (std::size_t x = 0; x < row.width; ++x) {
    // Lightness depends on Y alone, so fy comes first, and the other two are found as distances
    // from it.
    const float fy = (row.first[x] + 16) / 116;
    const float fx = fy + row.second[x] / 500, fz = fy - row.third[x] / 200;
    row.first[x] = white[0] * inverseLabCurve(fx);
    row.second[x] = white[1] * inverseLabCurve(fy);
    row.third[x] = white[2] * inverseLabCurve(fz);
  }
}

Matrix scaled(const Matrix3& matrix, double factor) {
  Matrix result;
  for (std::size_t i = 0; i < matrix.size(); ++i) result[i] = float(matrix[i] * factor);
  return result;
}

}  // namespace

CblLabConverter::CblLabConverter(const RgbPrimaries& primaries, double rgbScale, double xyzScale) {
  Matrix3 matrix = primaries.toXyz();
  // The middle row gives Y, so its sum is the Y of full red, green and blue together. Dividing by
  // it makes the Y of white 1.
  const double whiteY = matrix[3] + matrix[4] + matrix[5];
  for (double& value : matrix) value /= whiteY;
  const auto inverse = invertMatrix3(matrix);
  // Written as a negation so that a NaN is refused too. The division above may have used a bad
  // sum, but its results are dropped here.
  if (!(whiteY > 0) || !inverse) throw DataError("the primaries don't span a colour space");
  // With scales of 255 and 100, full RGB of 255 becomes a Y of 100. The inverse takes the
  // reciprocal factor, so a round trip restores the scale.
  toXyz_ = scaled(matrix, xyzScale / rgbScale);
  toRgb_ = scaled(*inverse, rgbScale / xyzScale);
  // A row's sum is that component of white. Taking it from the same matrix keeps neutral RGB at
  // zero a* and b*, apart from rounding.
  for (std::size_t i = 0; i < 3; ++i)
    white_[i] = float((matrix[3 * i] + matrix[3 * i + 1] + matrix[3 * i + 2]) * xyzScale);
}

void CblLabConverter::rgbToXyz(ImageView<float> rows) const {
  parallelRows(rows.rows, [&](int y) { mix(toXyz_, {rows, y}); });
}
void CblLabConverter::xyzToRgb(ImageView<float> rows) const {
  parallelRows(rows.rows, [&](int y) { mix(toRgb_, {rows, y}); });
}
void CblLabConverter::xyzToLab(ImageView<float> rows) const {
  parallelRows(rows.rows, [&](int y) { toLab(white_, {rows, y}); });
}
void CblLabConverter::labToXyz(ImageView<float> rows) const {
  parallelRows(rows.rows, [&](int y) { fromLab(white_, {rows, y}); });
}
void CblLabConverter::rgbToLab(ImageView<float> rows) const {
  rgbToXyz(rows);
  xyzToLab(rows);
}
void CblLabConverter::labToRgb(ImageView<float> rows) const {
  labToXyz(rows);
  xyzToRgb(rows);
}

RgbPrimaries getProfilePrimariesOrDefault(const CblIcmProfile& profile) {
  return readProfilePrimaries(profile).value_or(adobeRgbPrimaries);
}
