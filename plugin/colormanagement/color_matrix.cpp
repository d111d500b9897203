/*
 * Multiplies line-planar pixels by a 3 x 3 matrix and fades those near the sensor's limit to grey.
 * Rows are shared out by `parallelRows` and cut into runs of at most 256 pixels, whose results
 * stay in a buffer of integers until all of a run is read. That is what lets source and
 * destination be the same rows. Both need the same width, since the source's width is the distance
 * between planes for each of them.
 */
#include "colormanagement/color_matrix.h"

#include <algorithm>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"

namespace {

constexpr int top = 65535, longestMatrixRun = 256;

/// Red, green and blue of some pixels of a row.
using Run = int[3][longestMatrixRun];

/// Levels between which colours near the sensor's limit fade to grey.
struct FadeRange {
  // `end` is declared before `start`, which is computed from it. A clip level of 0.5 gives 32767
  // and 24575; levels above 1 count as 1.
  explicit FadeRange(double clipLevel) : end(int(std::min(clipLevel, 1.0) * top)), start(end * 3 / 4) {}
  int end, start;
};

void fadeToGrey(FadeRange range, const int* brightest, Run& mixed, int count) {
  for (int x = 0; x < count; ++x) {
    if (brightest[x] <= range.start) continue;
    // The weight runs from 0 at `start` to 1 at `end`. The caller makes sure that `end` is above
    // 0, so the two differ.
    const double weight = std::min(double(brightest[x] - range.start) / (range.end - range.start), 1.0);
    const int grey = (mixed[0][x] + mixed[1][x] + mixed[2][x]) / 3;
    for (auto& channel : mixed) channel[x] = int(channel[x] * (1 - weight) + grey * weight);
  }
}

/// The planes of `from` and `to` lie `planeStep` samples apart.
BL_ROW_KERNEL void developRun(const Matrix3& matrix, FadeRange range, const std::uint16_t* from,
                              std::uint16_t* to, int planeStep, int count) {
  Run mixed;
  int brightest[longestMatrixRun], highest = 0;
  for (int x = 0; x < count; ++x) {
    const int red = from[x], green = from[planeStep + x], blue = from[2 * planeStep + x];
    for (std::size_t i = 0; i < 3; ++i)
      mixed[i][x] = int(red * matrix[3 * i] + green * matrix[3 * i + 1] + blue * matrix[3 * i + 2] + 0.5);
    brightest[x] = std::max(red, std::max(green, blue));
    highest = std::max(highest, brightest[x]);
  }
  // Most of the work is skipped when no pixel of the run is bright enough. Brightness is that of
  // the samples before the matrix.
  if (range.end > 0 && highest > range.start) fadeToGrey(range, brightest, mixed, count);
  for (int i = 0; i < 3; ++i) {
    // Clamping waits until after the fade, so that the grey is the mean of the unclamped channels.
    for (int x = 0; x < count; ++x) to[i * planeStep + x] = std::uint16_t(std::clamp(mixed[i][x], 0, top));
  }
}

}  // namespace

void applyCameraMatrixRows16(const CameraColors& camera, ImageView<const std::uint16_t> source,
                             ImageView<std::uint16_t> destination) {
  const FadeRange range(camera.clipLevel);
  parallelRows(source.rows, [&](int y) {
    for (int x = 0; x < source.width; x += longestMatrixRun) {
      developRun(camera.matrix, range, &source.row(y)[x], &destination.row(y)[x], source.width,
                 std::min(longestMatrixRun, source.width - x));
    }
  });
}

Matrix3 makeSaturationMatrix(double saturation) {
  // Each row adds up to 1, which keeps greys: 0.5 gives 2/3 on the diagonal and 1/6 elsewhere.
  const double other = (1 - saturation) / 3, same = saturation + other;
  return {same, other, other, other, same, other, other, other, same};
}
