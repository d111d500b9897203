#include "calibration/target_patches.h"

#include <algorithm>
#include <cmath>

namespace {

/// This share of a cell is left on every side, for the edges of the patches and for a grid that is a pixel
/// off.
constexpr double inset = 0.3;
constexpr int it8Rows = 12, it8Columns = 22, wmProRows = 10, wmProColumns = 14;

DoubleRect middleOfCell(int x, int y, int height, int across, int down) {
  return {(x + inset) / across, (y + inset) / down, (1 - 2 * inset) / across, (height - 2 * inset) / down};
}

}  // namespace

std::optional<PatchMeasure> measureRegion(ImageView<const std::uint16_t> samples, const Quad& window,
                                          double gamma) {
  const bool isMirrored = !isPointInQuad(quadCenter(window), window);
  const DoubleRect box =
      intersectRectDouble(quadBoundsRect(window), {0, 0, 1.0 * samples.width, 1.0 * samples.rows});
  Vector3 sums{}, squares{};
  double count = 0;
  for (int y = int(box.y); y < box.y + box.height && y < samples.rows; ++y) {
    for (int x = int(box.x); x < box.x + box.width && x < samples.width; ++x) {
      if (!isPointInQuad({x + 0.5, y + 0.5}, window, isMirrored)) continue;
      ++count;
      for (std::size_t channel = 0; channel < 3; ++channel) {
        const double stored = samples.plane(y, int(channel))[std::size_t(x)] / 65535.0;
        const double value = gamma == 1 ? stored : std::pow(stored, gamma);
        sums[channel] += value;
        squares[channel] += value * value;
      }
    }
  }
  if (count == 0) return {};
  PatchMeasure measure;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    const double mean = measure.mean[channel] = sums[channel] / count;
    measure.variance[channel] = count > 1 ? (squares[channel] - count * mean * mean) / (count - 1) : 0;
  }
  return measure;
}

DoubleRect it8PatchCellRect(TargetKind kind, int column, int row) {
  return kind == TargetKind::it8 ? middleOfCell(column, row, 1, it8Columns + 2, it8Rows + 4)
                                 : middleOfCell(column - 1, row - 1, 1, wmProColumns, wmProRows);
}

DoubleRect it8GreyStepCellRect(int step) {
  return middleOfCell(step, it8Rows + 2, 2, it8Columns + 2, it8Rows + 4);
}

DoubleRect whiteMarkerRect(TargetKind kind) {
  return kind == TargetKind::it8 ? it8GreyStepCellRect(0) : it8PatchCellRect(kind, 3, wmProRows);
}

DoubleRect blackMarkerRect(TargetKind kind) {
  return kind == TargetKind::it8 ? it8GreyStepCellRect(it8Columns + 1)
                                 : it8PatchCellRect(kind, 13, wmProRows);
}

std::vector<TargetWindow> targetWindows(TargetKind kind) {
  const bool isIt8 = kind == TargetKind::it8;
  std::vector<TargetWindow> windows;
  for (int column = 0; column < (isIt8 ? it8Columns : wmProColumns); ++column) {
    for (int row = 0; row < (isIt8 ? it8Rows : wmProRows); ++row)
      windows.push_back({std::size_t(row), std::size_t(column), it8PatchCellRect(kind, column + 1, row + 1)});
    if (isIt8) windows.push_back({it8Rows, std::size_t(column), it8GreyStepCellRect(column + 1)});
  }
  return windows;
}

std::optional<QuadMapping> TargetPicture::mappingOf(const Quad& target) const {
  Quad pixels;
  std::ranges::transform(target, pixels.begin(), [&](DoublePoint corner) { return pixelAt(corner); });
  return buildQuadMapping(pixels);
}

std::optional<PatchMeasures> measureTargetPatches(const TargetPicture& picture, const Quad& target,
                                                  TargetKind kind, double gamma) {
  const auto mapping = picture.mappingOf(target);
  if (!mapping) return {};
  PatchMeasures measures;
  for (const TargetWindow& window : targetWindows(kind)) {
    const auto measure = measureRegion(picture.samples.view(),
                                       mapUnitPointsToQuad(*mapping, quadFromRect(window.place)), gamma);
    if (!measure) return {};
    measures[window.row][window.column] = *measure;
  }
  return measures;
}

bool arePatchesEven(const PatchMeasures& measures, const It8ReferenceData& reference, TargetKind kind,
                    double meanLimit, double largestLimit) {
  const std::vector<TargetWindow> windows = targetWindows(kind);
  for (std::size_t channel = 0; channel < 3; ++channel) {
    double sum = 0, count = 0;
    for (const TargetWindow& window : windows) {
      if (!reference.patches[window.row][window.column].isPresent) continue;
      const double variance = measures[window.row][window.column].variance[channel];
      if (variance > largestLimit) return false;
      sum += variance;
      ++count;
    }
    if (sum > meanLimit * count) return false;
  }
  return true;
}
