/*
 * Convolves each channel with a symmetric kernel of which it keeps one quarter. The constructor
 * halves the weights on the axes, and `convolve` relies on that, because it adds every sample to
 * its mirror image even where the two are the same. `filterBand` first loads all source rows as
 * floats and only then convolves, since an output row reads `radius_` source rows on either side.
 */
#include "sharpen/box_line_filter.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <limits>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "sharpen/float_rows.h"

namespace {

constexpr int lanes = FloatRows::lanes, chunk = 8 * lanes;
/// The weights add up to 1 only nearly, which must not cost a flat area a level.
constexpr float slack = 1.000002f;

/// Convolves `count` pixels; `middle` is the leftmost neighbour of the first one, `rowStep` leads to those
/// below. Neighbours with the same weight are added first, which leaves a quarter of the products.
template <class Sample>
BL_ROW_KERNEL void convolve(const float* middle, std::ptrdiff_t rowStep, const float* quarter, int radius,
                            int count, Sample* out) {
  constexpr int full = std::numeric_limits<Sample>::max();
  // The spare `lanes` take the overshoot of the loops that advance by whole lanes: their last step
  // may run up to `lanes` - 1 values past the width.
  const int pitch = chunk + 2 * radius + lanes;
  std::vector<float> pairs(std::size_t((radius + 1) * pitch)), column(std::size_t(pitch), 0);
  for (int left = 0; left < count; left += chunk) {
    const int width = std::min(chunk, count - left), padded = width + 2 * radius;
    for (int down = 0; down <= radius; ++down) {
      const float *above = middle + left - down * rowStep, *below = middle + left + down * rowStep;
      std::transform(above, above + padded, below, pairs.data() + down * pitch, std::plus());
    }
    std::array<float, chunk> sums{};
    for (int across = 0; across <= radius; ++across) {
      const float* weights = quarter + across * (radius + 1);
      for (int x = 0; x < width + 2 * across; x += lanes) {
        std::array<float, lanes> products{};
        const float* values = pairs.data() + radius - across + x;
        for (int down = 0; down <= radius; ++down, values += pitch) {
          for (int i = 0; i < lanes; ++i) products[i] += weights[down] * values[i];
        }
        std::ranges::copy(products, column.data() + x);
      }
      // `column` starts `across` pixels left of the chunk, so index x is the left neighbour and x
      // + 2 * across the right one.
      const float *before = column.data(), *behind = before + 2 * across;
      for (int x = 0; x < chunk; ++x) sums[x] += before[x] + behind[x];
    }
    // The cast cuts off fractions: a flat 255 that sums to 254.9999 becomes 255.0004 with the
    // slack, and without it would drop to 254.
    for (int x = 0; x < width; ++x) out[left + x] = Sample(std::clamp(int(sums[x] * slack), 0, full));
  }
}

}  // namespace

CblBoxLineFilter::CblBoxLineFilter(std::span<const double> matrix, int size) : radius_(size / 2) {
  for (int across = 0; across <= radius_; ++across) {
    for (int down = 0; down <= radius_; ++down) {
      const double weight = matrix[(radius_ + down) * size + radius_ + across];
      // The middle sample is doubled by the rows and again by the columns, so its weight is
      // divided by 4; the others on an axis are doubled once and divided by 2.
      quarter_.push_back(float(weight / (across == 0 ? 2 : 1) / (down == 0 ? 2 : 1)));
    }
  }
}

template <class Sample>
void CblBoxLineFilter::filterBand(SourceView<Sample> source, ImageView<Sample> band) const {
  const SamplePlaces place(source, SampleLayout::linePlanar);
  FloatRows rows(radius_, source.width, source.channels, source.rows);
  parallelRows(source.rows, [&](int row) { rows.load(row, source.row(row).data(), place); });
  const ImageView<float> view = rows.view();
  parallelRows(band.rows, [&](int row) {
    for (int channel = 0; channel < band.channels; ++channel)
      convolve(view.plane(row + radius_, channel).data(), view.stride, quarter_.data(), radius_, band.width,
               band.plane(row, channel).data());
  });
}

template void CblBoxLineFilter::filterBand<std::uint8_t>(SourceView<std::uint8_t>,
                                                         ImageView<std::uint8_t>) const;
template void CblBoxLineFilter::filterBand<std::uint16_t>(SourceView<std::uint16_t>,
                                                          ImageView<std::uint16_t>) const;
