#include "sharpen/unsharp_mask.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "imaging/row_kernel.h"

namespace {

constexpr int middle = 3;         // index of the row itself in `RowsAround`
constexpr int widest = 3;         // largest radius
constexpr int tileColumns = 512;  // columns at a time: all that is worked with stays in the fastest memory

/// Weight of a neighbour `dx` columns and `dy` rows away, both positive.
constexpr int neighbourWeight(int radius, int dx, int dy) {
  const int ring = std::max(dx, dy), other = std::min(dx, dy);
  if (ring == 0 || ring > radius) return 0;
  if (radius == 1) return other == 0 ? 2 : 1;
  if (radius == 2) return ring == 1 ? 2 : other < 2 ? 1 : 0;
  return ring == 3 ? (other < 2 ? 1 : 0) : other < 2 ? 2 : 1;
}

/// Sums the weights of all neighbours: four times those of a quarter.
constexpr int weightSum(int radius) {
  int sum = 0;
  for (int dy = 1; dy <= radius; ++dy)
    for (int dx = 0; dx <= radius; ++dx) sum += 4 * neighbourWeight(radius, dx, dy);
  return sum;
}
static_assert(weightSum(1) == 12 && weightSum(2) == 28 && weightSum(3) == 56);

/// Settings on the scale of the sums that the mask compares.
template <class Sample>
struct MaskLimits {
  static constexpr int full = std::numeric_limits<Sample>::max();

  int threshold;
  int light, dark;  // change in percent of the difference
  int tonalLimit;   // darker pixels aren't sharpened, in a negative brighter ones
  int direction;    // 1, in a negative -1
  int fadeRange;    // distance from the limit where the full change begins
  bool softShadows;
  std::uint32_t
      overshoot;  // part of its neighbours' distance to black or white that a pixel keeps, times 2^24

  MaskLimits(const SharpenSettings& settings, int weights)
      : threshold(settings.threshold * (full == 255 ? 1 : 256)),
        light(settings.lightEdge * settings.strength / 100),
        dark(settings.darkEdge * settings.strength / 100),
        direction(settings.negative ? -1 : 1),
        softShadows(settings.softShadows),
        overshoot(std::uint32_t((1 - float(settings.oversharpen) / 400) * (1 << 24))) {
    const auto percent = [=](int value) { return weights * (full + 1) * value / 100; };
    tonalLimit = percent(settings.negative ? settings.sharpenUpTo : 100 - settings.sharpenUpTo);
    fadeRange = std::max(1, percent(settings.sharpenUpTo / 2));
  }

  /// Tells how far a pixel lies inside the tonal range that is sharpened.
  int distance(int center) const { return (center - tonalLimit) * direction; }
};

/// The pixels of a tile, weighed like their surroundings, and what the mask adds to them.
struct TileSums {
  std::array<int, tileColumns> center, around, change;
};

/// The part of a change that is left at a distance from the tonal limit.
template <class Sample>
int fade(int change, int distance, int range) {
  // Divisions of floating numbers run side by side, those of integers don't; the results are the same.
  if constexpr (sizeof(Sample) == 1) return int(double(change * distance) / range);
  return int(float(change) * float(distance) / float(range) + 0.5f);
}

/// Finds what the mask adds to the pixels of a tile.
template <class Sample, int weights>
BL_ROW_KERNEL void findChanges(MaskLimits<Sample> limits, int count, TileSums& sums) {
  for (int i = 0; i < count; ++i) {
    const int center = sums.center[i], around = sums.around[i];
    const int difference = std::abs(around - center) * 10 / weights;
    // Nothing up to the threshold, then a soft start.
    const int excess = std::max(difference - limits.threshold, 0);
    const int distance = std::clamp(limits.distance(center), 0, limits.fadeRange);
    const int change = fade<Sample>(std::min(difference, 2 * excess), distance, limits.fadeRange);
    const int darker = (change * limits.dark + 50) / 100, lighter = (change * limits.light + 50) / 100;
    sums.change[i] = center < around ? -darker : lighter;
  }
}

/// Moves a pixel beyond the tonal limit half the way to its surroundings.
template <class Sample, int weights>
int softened(int value, int center, int around, const MaskLimits<Sample>& limits) {
  if (std::abs(around - center) * 10 / weights <= limits.threshold) return value;
  const auto halfway = [](std::int64_t less, std::int64_t more) {
    return 256 - int(256 - less * 256 / more) / 2;
  };
  return center < around ? value * 256 / halfway(center, around) : value * halfway(around, center) / 256;
}

template <class Sample, int radius, int channels>
BL_ROW_KERNEL void sumNeighbours(const RowsAround<Sample>& rows, std::ptrdiff_t plane, int first, int count,
                                 TileSums& sums) {
  std::array<std::array<int, tileColumns + 2 * widest>, radius + 1> columns;
  for (int i = 0; i < count + 2 * radius; ++i) {
    const std::ptrdiff_t x = first - radius + i;
    std::array<int, radius + 1> pair{};  // the two rows at each distance
    for (int channel = 0; channel < channels; ++channel) {
      const std::ptrdiff_t place = x + channel * plane;
      pair[0] += rows[middle][place];
      for (int dy = 1; dy <= radius; ++dy) pair[dy] += rows[middle - dy][place] + rows[middle + dy][place];
    }
    for (int dx = 0; dx <= radius; ++dx) {
      int sum = 0;
      for (int dy = 0; dy <= radius; ++dy) sum += neighbourWeight(radius, dx, dy) * pair[dy];
      columns[dx][i] = sum;
    }
  }
  for (int i = 0; i < count; ++i) {
    int sum = columns[0][i + radius];
    for (int dx = 1; dx <= radius; ++dx) sum += columns[dx][i + radius - dx] + columns[dx][i + radius + dx];
    sums.around[i] = std::max(sum, 1);
  }
  for (int i = 0; i < count; ++i) {
    int sum = 0;
    for (int channel = 0; channel < channels; ++channel) sum += rows[middle][first + i + channel * plane];
    sums.center[i] = std::max(sum * weightSum(radius), 1);
  }
}

/// `part` times 2^-24 of a sample, in numbers of 32 bits.
inline int partOf(std::uint32_t sample, std::uint32_t part) {
  return int((sample * (part >> 8) + (sample * (part & 255) >> 8)) >> 16);
}

/// Writes one channel of a tile, each pixel within what its nearest neighbours allow.
template <class Sample, int radius, int channels>
BL_ROW_KERNEL void changeChannel(const RowsAround<Sample>& rows, int first, int count, const TileSums& sums,
                                 const MaskLimits<Sample>& limits, Sample* out) {
  constexpr int full = MaskLimits<Sample>::full;
  constexpr int weights = weightSum(radius) * channels;
  const Sample *above = rows[middle - 1] + first, *row = rows[middle] + first,
               *below = rows[middle + 1] + first;
  std::array<Sample, tileColumns + 2> lowest, highest;
  for (int i = 0; i < count + 2; ++i) {
    lowest[i] = std::min({above[i - 1], row[i - 1], below[i - 1]});
    highest[i] = std::max({above[i - 1], row[i - 1], below[i - 1]});
  }
  const std::uint32_t overshoot = limits.overshoot;
  const auto limited = [&](int value, int i) {
    const Sample low = std::min({lowest[i], lowest[i + 1], lowest[i + 2]});
    const Sample high = std::max({highest[i], highest[i + 1], highest[i + 2]});
    return static_cast<Sample>(
        std::clamp(value, partOf(low, overshoot), full - partOf(full - high, overshoot)));
  };
  for (int i = 0; i < count; ++i) out[first + i] = limited(row[i] + sums.change[i], i);
  if (!limits.softShadows) return;
  for (int i = 0; i < count; ++i)
    if (limits.distance(sums.center[i]) <= 0)
      out[first + i] = limited(softened<Sample, weights>(row[i], sums.center[i], sums.around[i], limits), i);
}

template <class Sample, int radius, int channels>
void sharpen(const RowsAround<Sample>& rows, int width, const SharpenSettings& settings, Sample* out) {
  constexpr int weights = weightSum(radius) * channels;
  const MaskLimits<Sample> limits(settings, weights);
  TileSums sums;
  for (int first = radius; first < width - radius; first += tileColumns) {
    const int count = std::min(tileColumns, width - radius - first);
    sumNeighbours<Sample, radius, channels>(rows, width, first, count, sums);
    findChanges<Sample, weights>(limits, count, sums);
    RowsAround<Sample> plane = rows;
    for (int channel = 0; channel < channels; ++channel) {
      changeChannel<Sample, radius, channels>(plane, first, count, sums, limits,
                                              out + std::ptrdiff_t(channel) * width);
      for (const Sample*& row : plane) row += width;
    }
  }
}

template <class Sample, int radius>
void sharpen(const RowsAround<Sample>& rows, int width, int channels, const SharpenSettings& settings,
             Sample* out) {
  channels == 3 ? sharpen<Sample, radius, 3>(rows, width, settings, out)
                : sharpen<Sample, radius, 1>(rows, width, settings, out);
}

}  // namespace

template <class Sample>
void sharpenRow(const RowsAround<Sample>& rows, int width, int channels, const SharpenSettings& settings,
                Sample* out) {
  for (int channel = 0; channel < channels; ++channel) {
    const Sample* source = rows[middle] + std::ptrdiff_t(channel) * width;
    Sample* target = out + std::ptrdiff_t(channel) * width;
    const int edge = std::min(settings.radius, width);
    std::copy_n(source, edge, target);
    std::copy_n(source + width - edge, edge, target + width - edge);
  }
  if (settings.radius == 1) return sharpen<Sample, 1>(rows, width, channels, settings, out);
  if (settings.radius == 2) return sharpen<Sample, 2>(rows, width, channels, settings, out);
  sharpen<Sample, 3>(rows, width, channels, settings, out);
}

template void sharpenRow(const RowsAround<std::uint8_t>&, int, int, const SharpenSettings&, std::uint8_t*);
template void sharpenRow(const RowsAround<std::uint16_t>&, int, int, const SharpenSettings&, std::uint16_t*);
