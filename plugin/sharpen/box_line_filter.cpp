#include "sharpen/box_line_filter.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "sharpen/float_rows.h"

namespace {

/// Convolves `count` pixels; `top` is the first of the first one's neighbours, `rowStep` leads to those
/// below.
template <class Sample>
BL_ROW_KERNEL void convolve(const float* top, std::ptrdiff_t rowStep, std::span<const float> kernel, int size,
                            int count, Sample* out) {
  constexpr int lanes = FloatRows::lanes;
  constexpr float full = std::numeric_limits<Sample>::max();
  for (int x = 0; x < count; x += lanes) {
    std::array<float, lanes> sums{};
    for (int row = 0; row < size; ++row) {
      for (int column = 0; column < size; ++column) {
        const float weight = kernel[row * size + column];
        const float* values = top + row * rowStep + column + x;
        for (int i = 0; i < lanes; ++i) sums[i] += weight * values[i];
      }
    }
    for (int i = 0; i < std::min(lanes, count - x); ++i)
      out[x + i] = static_cast<Sample>(int(std::clamp(sums[i], 0.0f, full)));
  }
}

}  // namespace

CblBoxLineFilter::CblBoxLineFilter(std::span<const double> matrix, int size)
    : radius_(size / 2), kernel_(matrix.begin(), matrix.end()) {}

template <class Sample>
void CblBoxLineFilter::filterBand(SourceView<Sample> source, ImageView<Sample> band) const {
  const SamplePlaces place(source, SampleLayout::linePlanar);
  FloatRows rows(radius_, source.width, source.channels, source.rows);
  parallelRows(source.rows, [&](int row) { rows.load(row, source.row(row).data(), place); });
  const ImageView<float> view = rows.view();
  parallelRows(band.rows, [&](int row) {
    for (int channel = 0; channel < band.channels; ++channel)
      convolve(view.plane(row, channel).data(), view.stride, kernel_, 2 * radius_ + 1, band.width,
               band.plane(row, channel).data());
  });
}

template void CblBoxLineFilter::filterBand<std::uint8_t>(SourceView<std::uint8_t>,
                                                         ImageView<std::uint8_t>) const;
template void CblBoxLineFilter::filterBand<std::uint16_t>(SourceView<std::uint16_t>,
                                                          ImageView<std::uint16_t>) const;
