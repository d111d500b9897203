/*
 * Averages the colour of a picture's rows, over all pixels that aren't too bright or only over
 * those near a reference colour. Samples pass through the tables first, so the brightness limit,
 * the colour test and the means all see mapped values. With a reference, the neutral pixels are
 * gathered by brightness, and the choice between the brightest and all of them falls once the rows
 * have been added up.
 */
#include "imaging/statistics/channel_statistics.h"

#include <algorithm>

#include "imaging/parallel_rows.h"

namespace {

using Pixel = std::array<std::uint16_t, 3>;

struct Sums {
  std::uint64_t count = 0;
  std::array<std::uint64_t, 3> values{};

  void add(const Pixel& pixel) {
    ++count;
    for (std::size_t channel = 0; channel < 3; ++channel) values[channel] += pixel[channel];
  }
  Sums& operator+=(const Sums& other) {
    count += other.count;
    for (std::size_t channel = 0; channel < 3; ++channel) values[channel] += other.values[channel];
    return *this;
  }
};

struct NeutralSums {
  std::array<Sums, 16> byBrightness{};
  // Pixels that failed the colour test; only their number matters, for judging how common neutral
  // ones are.
  std::uint64_t coloured = 0;

  NeutralSums& operator+=(const NeutralSums& other) {
    for (std::size_t bin = 0; bin < byBrightness.size(); ++bin) byBrightness[bin] += other.byBrightness[bin];
    coloured += other.coloured;
    return *this;
  }
};

/// Calls `visit(pixel)` for every pixel of a row that isn't too bright.
template <class Visit>
void forEachPixel(ImageView<const std::uint16_t> rows, int y, SampleLayout layout,
                  const ChannelStatisticsOptions& options, const Visit& visit) {
  const int limit = options.maximum != 0 ? options.maximum * 3 / 4 : 65535;
  const SamplePlaces place(rows, layout);
  const auto row = rows.row(y);
  for (int x = 0; x < rows.width; ++x) {
    Pixel pixel;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      pixel[channel] = row[place(x, int(channel))];
      // The sample is the index, so a table in use needs an entry for every value that occurs,
      // 65536 for the full range.
      if (!options.tables[channel].empty()) pixel[channel] = options.tables[channel][pixel[channel]];
    }
    // The largest channel decides, so one bright channel is enough to leave a pixel out.
    if (std::max({pixel[0], pixel[1], pixel[2]}) < limit) visit(pixel);
  }
}

// Compares ratios, so brightness doesn't matter: against 100, 200, 300 the pixel 1000, 2000, 3000
// has the ratio 10 three times and passes. With a red of 1100 the mean is 10.33 and the ratio 11
// exceeds its limit of 10.85. No reference component may be 0. Black fails, since 0 isn't greater
// than 0.
bool isNeutral(const Pixel& pixel, const Pixel& reference) {
  std::array<double, 3> ratios;
  for (std::size_t channel = 0; channel < 3; ++channel)
    ratios[channel] = double(pixel[channel]) / reference[channel];
  const double mean = (ratios[0] + ratios[1] + ratios[2]) / 3;
  return std::ranges::all_of(ratios,
                             [&](double ratio) { return ratio > 0.95 * mean && ratio < 1.05 * mean; });
}

/// The brightest tenth or so of the neutral pixels when there are many of them, otherwise all.
Sums chooseNeutral(const NeutralSums& neutral) {
  Sums all;
  for (const Sums& bin : neutral.byBrightness) all += bin;
  // Neutral pixels must make up more than a tenth of those tested; this also returns early when
  // there are none.
  if (!(double(all.count + neutral.coloured) * 0.1 < double(all.count))) return all;

  Sums brightest;
  // Adds bins from bright to dark until they hold a tenth of the neutral pixels. Bins 15 and 0 are
  // not tried and count only in `all`.
  for (std::size_t bin = 14; bin > 0; --bin) {
    brightest += neutral.byBrightness[bin];
    if (brightest.count > 0 && double(brightest.count) >= double(all.count) * 0.1) return brightest;
  }
  return all;
}

}  // namespace

ChannelStatistics channelStatistics16(ImageView<const std::uint16_t> rows, SampleLayout layout,
                                      const ChannelStatisticsOptions& options) {
  Sums sums;
  // A component of 0 switches the colour test off, which also keeps `isNeutral` from dividing by
  // 0.
  if (std::ranges::find(options.reference, 0) != options.reference.end()) {
    sums = sumOverRows<Sums>(rows.rows, [&](int y, Sums& total) {
      forEachPixel(rows, y, layout, options, [&](const Pixel& pixel) { total.add(pixel); });
    });
  } else {
    sums = chooseNeutral(sumOverRows<NeutralSums>(rows.rows, [&](int y, NeutralSums& total) {
      forEachPixel(rows, y, layout, options, [&](const Pixel& pixel) {
        if (isNeutral(pixel, options.reference)) {
          // The top four bits of green choose one of the 16 bins: 20000 goes to bin 4.
          total.byBrightness[pixel[1] >> 12].add(pixel);
        } else {
          ++total.coloured;
        }
      });
    }));
  }
  ChannelStatistics result;
  result.counted = sums.count;
  // Without pixels the means stay 0 and nothing is divided by 0.
  for (std::size_t channel = 0; channel < 3 && sums.count > 0; ++channel) {
    result.means[channel] = std::uint16_t(sums.values[channel] / sums.count);
  }
  return result;
}
