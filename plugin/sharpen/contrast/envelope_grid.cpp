/*
 * Collects the extremes of a picture per cell and turns them into smooth surfaces. `addBand` fills
 * the cells and has to see every band first; `prepareRows` then interpolates the cells that a band
 * needs across its width, and `interpolateRow` blends four of those rows for one picture row.
 * `interpolateRow` changes no shared state, so several threads may call it, but only for rows that
 * were prepared last.
 */
#include "sharpen/contrast/envelope_grid.h"

#include <limits>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"

namespace {

constexpr int mostCells = 256;
enum Surface { lower, upper };

// Holds for distances from -2 to 2: 4/6 at 0, 1/6 at 1 to either side and 0 at 2. Four
// neighbouring cells therefore cover a pixel, and their weights add up to 1.
float bsplineWeight(float distance) {
  const auto cubed = [](float value) { return value > 0 ? value * value * value : 0; };
  return (cubed(distance + 2) - 4 * cubed(distance + 1) + 6 * cubed(distance) - 4 * cubed(distance - 1)) / 6;
}

template <class Sample>
BL_ROW_KERNEL void widenExtremes(std::span<const Sample> plane, Sample* lowest, Sample* highest) {
  for (std::size_t x = 0; x < plane.size(); ++x) {
    lowest[x] = std::min(lowest[x], plane[x]);
    highest[x] = std::max(highest[x], plane[x]);
  }
}

BL_ROW_KERNEL void blendRows(std::array<const float*, 4> rows, std::array<float, 4> weights,
                             std::span<float> out) {
  for (std::size_t x = 0; x < out.size(); ++x)
    out[x] =
        rows[0][x] * weights[0] + rows[1][x] * weights[1] + rows[2][x] * weights[2] + rows[3][x] * weights[3];
}

}  // namespace

// Each value builds on those before it, so the declaration order of the members matters. A frame
// of 700 pixels gets cells of 700 / 256 + 1 = 3 pixels, 233 in all; a part of 80 pixels that
// starts at 301 holds only the cells 100 to 126.
EnvelopeGrid::Axis::Axis(int length, int wholeStart, int wholeEnd)
    : offset_(std::max(-wholeStart, 0)),
      wholeLength_(offset_ + std::max(wholeEnd, length)),
      cellSize_(wholeLength_ / mostCells + 1),
      wholeCells_(wholeLength_ / cellSize_),
      first_(std::min(offset_ / cellSize_, wholeCells_ - 1)),
      last_(std::min((offset_ + length - 1) / cellSize_, wholeCells_ - 1)) {}

EnvelopeGrid::Axis::Spline EnvelopeGrid::Axis::splineAt(int pixel) const {
  const double place = double(pixel + offset_) * wholeCells_ / wholeLength_;
  Spline spline;
  for (int i = 0; i < 4; ++i) {
    const int cell = int(place) + i - 1;
    // Past the edge the outermost cell stands in: pixel 0 of a whole picture uses the cells 0, 0,
    // 1 and 2.
    spline.cells[i] = clamped(cell);
    spline.weights[i] = bsplineWeight(float(place - cell));
  }
  return spline;
}

EnvelopeGrid::EnvelopeGrid(const RowFormat& format, const Rect& whole)
    : width_(format.width),
      across_(format.width, whole.left, whole.right),
      down_(format.height, whole.top, whole.bottom),
      cells_(down_.cells(), across_.cells(), 2) {
  for (int x = 0; x < width_; ++x) columns_.push_back(across_.splineAt(x));
  // No sample is higher than this, so the first one in a cell replaces it as the minimum.
  for (int row = 0; row < cells_.rows(); ++row)
    std::ranges::fill(cells_.view().plane(row, lower), std::numeric_limits<std::uint16_t>::max());
}

template <class Sample>
void EnvelopeGrid::addBand(SourceView<Sample> band, int firstRow) {
  if (band.rows == 0) return;
  const int firstCell = down_.cellOf(firstRow);
  // Each task owns one row of cells and picks out its picture rows, so no two write the same cell.
  // With cells 2 rows high, bands of 7 rows split cell 3 between the rows 6 and 7; comparing with
  // the stored extremes joins the halves.
  parallelRows(down_.cellOf(firstRow + band.rows - 1) - firstCell + 1, [&](int row) {
    std::vector<Sample> lowest(width_, std::numeric_limits<Sample>::max()), highest(width_);
    for (int y = 0; y < band.rows; ++y) {
      if (down_.cellOf(firstRow + y) != firstCell + row) continue;
      for (int channel = 0; channel < band.channels; ++channel)
        widenExtremes(band.plane(y, channel), lowest.data(), highest.data());
    }
    const auto lows = cells_.view().plane(firstCell + row, lower),
               highs = cells_.view().plane(firstCell + row, upper);
    for (int x = 0; x < width_; ++x) {
      const int cell = across_.cellOf(x);
      lows[cell] = std::min<float>(lows[cell], lowest[x]);
      highs[cell] = std::max<float>(highs[cell], highest[x]);
    }
  });
}

template void EnvelopeGrid::addBand<std::uint8_t>(SourceView<std::uint8_t>, int);
template void EnvelopeGrid::addBand<std::uint16_t>(SourceView<std::uint16_t>, int);

void EnvelopeGrid::prepareRows(int firstRow, int rows) {
  firstWidened_ = down_.splineAt(firstRow).cells.front();
  const int count = down_.splineAt(firstRow + rows - 1).cells.back() - firstWidened_ + 1;
  if (widened_.rows() < count) widened_ = Image<float>(count, width_, 2);
  parallelRows(2 * count, [&](int i) {
    const auto cells = cells_.view().plane(firstWidened_ + i / 2, i % 2);
    std::ranges::transform(columns_, widened_.view().plane(i / 2, i % 2).begin(),
                           [&](const Axis::Spline& spline) {
                             float sum = 0;
                             for (int tap = 0; tap < 4; ++tap)
                               sum += cells[spline.cells[tap]] * spline.weights[tap];
                             return sum;
                           });
  });
}

void EnvelopeGrid::interpolateRow(int y, std::span<float> envelope) const {
  const Axis::Spline spline = down_.splineAt(y);
  // Each of these rows holds both channels, so one pass blends the lower and the upper values.
  std::array<const float*, 4> rows;
  for (int i = 0; i < 4; ++i) rows[i] = widened_.view().row(spline.cells[i] - firstWidened_).data();
  blendRows(rows, spline.weights, envelope);
}
