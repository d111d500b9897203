#include "sharpen/box_line_filter.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "sharpen/float_rows.h"

namespace {

constexpr int bandRows = 64;

/// Convolves `count` pixels; `top` is the first of the first one's neighbours, `rowStep` leads to those
/// below.
template <class Sample>
BL_ROW_KERNEL void convolve(const float* top, std::ptrdiff_t rowStep, std::span<const float> kernel, int size,
                            int count, Sample* out, std::size_t pixelStep) {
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
      out[(x + i) * pixelStep] = static_cast<Sample>(int(std::clamp(sums[i], 0.0f, full)));
  }
}

}  // namespace

CblBoxLineFilter::CblBoxLineFilter(std::span<const double> matrix, int size)
    : radius_(size / 2), kernel_(matrix.begin(), matrix.end()) {}

template <class Sample>
bool CblBoxLineFilter::filter(ImageView<Sample> image, SampleLayout layout, Progress& progress) const {
  const SamplePlaces place(image, layout);
  const int size = 2 * radius_ + 1;
  FloatRows rows(radius_, image.width, image.channels, bandRows + 2 * radius_);
  const ImageView<float> view = rows.view();
  const auto load = [&](int row, int y) {
    rows.load(row, image.row(std::clamp(y, 0, image.rows - 1)).data(), place);
  };
  parallelRows(2 * radius_, [&](int row) { load(row, row - radius_); });
  for (int first = 0; first < image.rows; first += bandRows) {
    if (progress.update(first, image.rows)) return false;
    parallelRows(bandRows, [&](int row) { load(2 * radius_ + row, first + radius_ + row); });
    parallelRows(std::min(bandRows, image.rows - first), [&](int row) {
      for (int channel = 0; channel < image.channels; ++channel)
        convolve(view.plane(row, channel).data(), view.stride, kernel_, size, image.width,
                 image.row(first + row).data() + place(0, channel), place.pixelStep);
    });
    // The last rows lie above the next band, and the picture holds them only filtered.
    for (int row = 0; row < 2 * radius_; ++row)
      std::ranges::copy(view.row(bandRows + row), view.row(row).begin());
  }
  return true;
}

template bool CblBoxLineFilter::filter(ImageView<std::uint8_t>, SampleLayout, Progress&) const;
template bool CblBoxLineFilter::filter(ImageView<std::uint16_t>, SampleLayout, Progress&) const;
