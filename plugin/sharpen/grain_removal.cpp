#include "sharpen/grain_removal.h"

#include <algorithm>
#include <cstdint>

#include "imaging/row_kernel.h"

namespace {

constexpr int radius = 3;
constexpr int tile = 256;  // columns at a time

/// Sums over some rows, for each column of a tile and those beside it; whole numbers, so that their order
/// doesn't matter.
struct ColumnSums {
  std::array<double, tile + 2 * radius> values{}, squares{};
};

template <class Sample>
BL_ROW_KERNEL void addRow(const Sample* row, int count, ColumnSums& sums) {
  for (int i = 0; i < count; ++i) {
    const double value = row[i];
    sums.values[i] += value;
    sums.squares[i] += value * value;
  }
}

/// What the squares of 3, 5 and 7 pixels around the pixels of a tile say.
struct Surroundings {
  std::array<double, tile> mean;        // of the largest square up to which all are even
  std::array<double, tile> unevenness;  // variance of the smallest square
  std::array<double, tile> worst;       // largest variance so far
};

/// A square is even when its variance is below `evenness`.
template <int reach>
BL_ROW_KERNEL void measureSquares(const ColumnSums& sums, int count, double evenness, Surroundings& result) {
  constexpr double pixels = (2 * reach + 1) * (2 * reach + 1);
  for (int i = 0; i < count; ++i) {
    double sum = 0, squareSum = 0;
    for (int x = radius - reach; x <= radius + reach; ++x) {
      sum += sums.values[i + x];
      squareSum += sums.squares[i + x];
    }
    const double mean = sum / pixels, variance = squareSum / pixels - mean * mean;
    const double smallerMean = result.mean[i], smallerWorst = result.worst[i];
    const double worst = reach == 1 ? variance : std::max(smallerWorst, variance);
    if (reach == 1) result.unevenness[i] = variance;
    result.worst[i] = worst;
    result.mean[i] = reach == 1 || worst < evenness ? mean : smallerMean;
  }
}

template <class Sample>
void measureSurroundings(const RowsAround<Sample>& rows, int first, int count, double evenness,
                         Surroundings& result) {
  ColumnSums sums;
  const auto add = [&](int dy) { addRow(rows[radius + dy] + first - radius, count + 2 * radius, sums); };
  add(0), add(-1), add(1);
  measureSquares<1>(sums, count, evenness, result);
  add(-2), add(2);
  measureSquares<2>(sums, count, evenness, result);
  add(-3), add(3);
  measureSquares<3>(sums, count, evenness, result);
}

/// Mixes pixels with the mean of their surroundings. That fades out where even the smallest square is uneven.
template <class Sample>
BL_ROW_KERNEL void mixWithMean(const Sample* row, const Surroundings& around, int count, double evenness,
                               double strength, Sample* out) {
  for (int i = 0; i < count; ++i) {
    const double value = row[i];
    const double mixed = (1 - strength) * value + strength * around.mean[i];
    const double excess = std::min(std::max(around.unevenness[i] / evenness - 1, 0.0), 8.0);
    out[i] = static_cast<Sample>(int(mixed - (mixed - value) * excess / 8 + 0.5));
  }
}

}  // namespace

template <class Sample>
void removeGrain(const RowsAround<Sample>& rows, int width, int channels, const SharpenSettings& settings,
                 Sample* out) {
  std::copy_n(rows[radius], std::size_t(width) * channels, out);
  if (settings.grainThreshold < 1) return;
  const double scale = sizeof(Sample) == 1 ? 1 : channels == 1 ? 65025 : 65536;
  const double evenness = settings.grainThreshold * settings.grainThreshold * scale;
  const double strength = settings.grainStrength / 100.0;

  RowsAround<Sample> plane = rows;
  Surroundings around{};
  for (int channel = 0; channel < channels; ++channel, out += width) {
    for (int first = radius; first < width - radius; first += tile) {
      const int count = std::min(tile, width - radius - first);
      measureSurroundings(plane, first, count, evenness, around);
      mixWithMean(plane[radius] + first, around, count, evenness, strength, out + first);
    }
    for (const Sample*& row : plane) row += width;
  }
}

template void removeGrain(const RowsAround<std::uint8_t>&, int, int, const SharpenSettings&, std::uint8_t*);
template void removeGrain(const RowsAround<std::uint16_t>&, int, int, const SharpenSettings&, std::uint16_t*);
