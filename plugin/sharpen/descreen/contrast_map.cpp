/*
 * Smooths the screen out of a band and maps the contrast that remains. Each channel is padded at
 * its sides and smoothed along the rows, then down the columns, and the variance in the window
 * around each pixel selects a share that is added to the map. Every stage uses up some of the
 * margin that the caller and the padding supply. The intermediate pictures are kept in members, so
 * calls of measure on one meter must not overlap.
 */
#include "sharpen/descreen/contrast_map.h"

#include <array>
#include <cmath>

#include "imaging/row_kernel.h"
#include "sharpen/descreen/descreen_kernel.h"

namespace {

constexpr int windowRadius = 5, windowSide = 2 * windowRadius + 1, windowArea = windowSide * windowSide;
constexpr int fewestTaps = 5, mostTaps = 25;
/// Half black, half white, and a mean that is cut to a whole number.
constexpr int highestVariance = 128 * 128 + 2 * 256;
// Fixes the size of the arrays on the stack; longer rows are taken in pieces.
constexpr int mappedChunk = 512;

/// The neighbours of a sample lie `step` apart, from `first` on. Of 16 bits the upper 8 count.
template <class Sample>
BL_ROW_KERNEL void smooth(const Sample* first, std::ptrdiff_t step, std::span<const float> taps,
                          std::span<std::uint8_t> out) {
  for (std::size_t left = 0; left < out.size(); left += mappedChunk) {
    const int count = int(std::min<std::size_t>(mappedChunk, out.size() - left));
    std::array<float, mappedChunk> sums{};
    const Sample* samples = first + left;
    for (const float tap : taps) {
      for (int x = 0; x < count; ++x) sums[x] += tap * float(samples[x] >> (8 * sizeof(Sample) - 8));
      samples += step;
    }
    std::uint8_t* result = &out[left];
    // The taps are positive and add up to 1 but for rounding, so the sum fits a byte. The fraction
    // is cut off.
    for (int x = 0; x < count; ++x) result[x] = std::uint8_t(int(sums[x]));
  }
}

/// Adds one channel's share to `count` values; `corner` is the top left of the first window.
BL_ROW_KERNEL void addDeviations(const std::uint8_t* corner, std::ptrdiff_t stride,
                                 const std::uint8_t* shares, int count, std::uint8_t* map) {
  // Columns are summed over 11 rows first, then 11 neighbouring columns make a window. That reads
  // count + 10 samples of each row.
  std::array<int, mappedChunk + windowSide> sums{}, squares{};
  for (int y = 0; y < windowSide; ++y, corner += stride) {
    for (int x = 0; x < count + windowSide - 1; ++x) {
      sums[x] += corner[x];
      squares[x] += corner[x] * corner[x];
    }
  }
  std::array<int, mappedChunk> variances;
  for (int x = 0; x < count; ++x) {
    int sum = 0, square = 0;
    for (int i = 0; i < windowSide; ++i) sum += sums[x + i], square += squares[x + i];
    // The thresholds for text are tuned to these whole numbers.
    const int mean = sum / windowArea;
    // Never negative, as the mean is rounded down before it is squared, so it can serve as an
    // index.
    variances[x] = square / windowArea - mean * mean;
  }
  for (int x = 0; x < count; ++x) map[x] = std::uint8_t(map[x] + shares[variances[x]]);
}

}  // namespace

/// The kernel covers a whole period, or a coarse screen would count as contrast.
ContrastMeter::ContrastMeter(double cutoff, double period, int channels) {
  // Cutting the fraction off each share keeps the total within a byte: the highest deviation, 129,
  // gives 43 for each of three channels.
  for (int variance = 0; variance <= highestVariance; ++variance)
    shares_.push_back(std::uint8_t(int(std::sqrt(variance)) / channels));
  const int size = int(std::clamp<double>(std::round(period), fewestTaps, mostTaps));
  for (const double tap : gaussianKernel(cutoff / 5, size)) taps_.push_back(float(tap));
}

// With 11 taps this is 5 + 5 = 10 pixels: smoothing takes 5 on each side and the window the other
// 5.
int ContrastMeter::margin() const {
  return windowRadius + int(taps_.size()) / 2;
}

template <class Sample>
void ContrastMeter::measure(SourceView<Sample> band, ImageView<std::uint8_t> map) {
  // The sides keep the window's radius after smoothing, and the rows do so below.
  const int width = band.width + 2 * windowRadius;
  const auto alongRows = alongRows_.view(band.rows, width, band.channels);
  parallelRows(band.rows, [&](int y) {
    std::vector<Sample> padded(std::size_t(band.width + 2 * margin()));
    for (int channel = 0; channel < band.channels; ++channel) {
      padPlane(band.plane(y, channel), margin(), padded.data());
      smooth(padded.data(), 1, taps_, alongRows.plane(y, channel));
    }
  });
  const auto smoothed = smoothed_.view(map.rows + 2 * windowRadius, width, band.channels);
  parallelRows(smoothed.rows,
               [&](int y) { smooth(alongRows.row(y).data(), alongRows.stride, taps_, smoothed.row(y)); });
  parallelRows(map.rows, [&](int y) {
    // addDeviations adds to what is there, channel by channel.
    std::ranges::fill(map.row(y), 0);
    for (int channel = 0; channel < band.channels; ++channel) {
      for (int left = 0; left < map.width; left += mappedChunk) {
        // Row y of smoothed lies 5 rows above row y of the map, and its columns begin 5 further
        // left, so the window is centred on the pixel.
        addDeviations(&smoothed.plane(y, channel)[left], smoothed.stride, shares_.data(),
                      std::min(mappedChunk, map.width - left), &map.row(y)[left]);
      }
    }
  });
}

template void ContrastMeter::measure<std::uint8_t>(SourceView<std::uint8_t>, ImageView<std::uint8_t>);
template void ContrastMeter::measure<std::uint16_t>(SourceView<std::uint16_t>, ImageView<std::uint8_t>);
