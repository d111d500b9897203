#pragma once

#include <array>
#include <cstdint>

#include "imaging/statistics/bitmap_statistics.h"

enum class HistogramMode { combined, stacked, overlapping };

/// How the user wants to see histograms, in all windows.
struct HistogramDisplay {
  static constexpr int leastZoom = 5, mostZoom = 100;

  HistogramMode mode = HistogramMode::combined;
  bool isLogarithmic = false;
  int zoom = mostZoom;  ///< percent of the counts that the full height stands for

  bool operator==(const HistogramDisplay&) const = default;
};

/// Turns counts into heights from 0 to 1. The few highest bars are cut off, so that a peak doesn't flatten
/// all the rest. In a selection, bit 0 stands for the lightness and bits 1 to 3 for red, green and blue.
class HistogramBars {
 public:
  using Heights = std::array<double, 256>;

  HistogramBars(const DibHistograms& counts, std::uint8_t selection, const HistogramDisplay& display);

  Heights average(std::uint8_t channels) const;
  /// What all of the channels have in common.
  Heights overlap(std::uint8_t channels) const;

 private:
  enum class Combination { average, lowest, highest };
  Heights combine(std::uint8_t channels, Combination combination) const;
  Heights scaled(Heights values) const;

  std::array<DibHistograms::Counts, 4> counts_;
  bool isLogarithmic_;
  double fullHeight_ = 0;
};
