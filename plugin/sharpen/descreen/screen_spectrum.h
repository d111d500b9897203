#pragma once

#include <optional>
#include <span>

/// Cycles per pixel.
struct FrequencyRange {
  double lowest = 0, highest = 0;
};

struct ScreenPeak {
  double frequency = 0;  ///< cycles per pixel
  double strength = 0;   ///< to compare it with others
};

/// The strongest regular pattern of a square tile, in any direction; nothing when none stands out. `tile`
/// holds `side` rows of values from 0 to 1.
std::optional<ScreenPeak> findScreenPeak(std::span<const float> tile, int side, FrequencyRange range);
