#include "tonal/histogram_bars.h"

#include <algorithm>
#include <bit>
#include <cmath>

HistogramBars::HistogramBars(const DibHistograms& counts, std::uint8_t selection,
                             const HistogramDisplay& display)
    : counts_{counts.luminance, counts.red, counts.green, counts.blue},
      isLogarithmic_(display.isLogarithmic) {
  constexpr std::size_t belowThePeaks = 250;
  const bool isCombined = display.mode == HistogramMode::combined;
  Heights values = combine(selection, isCombined ? Combination::average : Combination::highest);
  std::ranges::sort(values);
  fullHeight_ = (0.05 * values.back() + 0.95 * values[belowThePeaks]) * display.zoom / 90;
}

HistogramBars::Heights HistogramBars::average(std::uint8_t channels) const {
  return scaled(combine(channels, Combination::average));
}

HistogramBars::Heights HistogramBars::overlap(std::uint8_t channels) const {
  return scaled(combine(channels, Combination::lowest));
}

HistogramBars::Heights HistogramBars::combine(std::uint8_t channels, Combination combination) const {
  Heights values{};
  if (channels == 0) return values;
  for (std::size_t level = 0; level < values.size(); ++level) {
    double sum = 0, lowest = HUGE_VAL, highest = 0;
    for (std::size_t channel = 0; channel < counts_.size(); ++channel) {
      if (!(channels >> channel & 1)) continue;
      const double count = counts_[channel][level];
      sum += count;
      lowest = std::min(lowest, count);
      highest = std::max(highest, count);
    }
    const double value = combination == Combination::average  ? sum / std::popcount(channels)
                         : combination == Combination::lowest ? lowest
                                                              : highest;
    values[level] = isLogarithmic_ ? 10 * std::log1p(0.01 * value) : value;
  }
  return values;
}

HistogramBars::Heights HistogramBars::scaled(Heights values) const {
  for (double& value : values) value = fullHeight_ > 0 ? std::min(value / fullHeight_, 1.0) : 0;
  return values;
}
