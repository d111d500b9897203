/*
 * Holds two tone curves that change tables in place: a fixed one that lifts and steepens the
 * tones, and one for exposure and balance that works in linear light. Both keep black and white.
 */
#include "cameraraw/camera_curves.h"

#include <algorithm>
#include <array>
#include <cmath>

void contrastCurve16(std::span<std::uint16_t> values, int levels) {
  const auto top = float(levels - 1);
  for (std::uint16_t& value : values) {
    const float x = value / top;
    // Both added terms vanish at 0 and 1. An x of 0.5 is lifted to 0.6625 and then steepened to
    // about 0.69.
    const float lifted = std::clamp(x + 0.5f * (0.7f * x * (1 - x * x) + 0.5f * x * x * (1 - x)), 0.0f, 1.0f);
    const float fromMiddle = lifted - 0.5f;
    const float steeper = std::clamp(lifted + 0.5f * fromMiddle * (0.5f - std::abs(fromMiddle)), 0.0f, 1.0f);
    value = std::uint16_t(top * steeper + 0.5f);
  }
}

void applyCameraToneCurve(double balance, std::span<std::uint16_t> table, int channel, double exposure) {
  constexpr int red = 1, blue = 3, steps = 512;
  constexpr double gamma = 2.2;
  const double stops = exposure + (channel == red ? balance / 2 : channel == blue ? -balance / 2 : 0);
  if (stops == 0) return;

  // A linear x becomes kx / (1 + (k - 1)x). What that multiplies an encoded value by changes slowly, so a few
  // powers serve all levels.
  const double k = std::exp2(stops), top = double(table.size() - 1);
  std::array<double, steps + 1> factors;
  for (int i = 0; i <= steps; ++i)
    factors[i] = std::pow(k / (1 + (k - 1) * std::pow(double(i) / steps, gamma)), 1 / gamma);
  const double stepsPerLevel = steps / top;
  for (std::uint16_t& level : table) {
    const double place = level * stepsPerLevel;
    // The top level falls exactly on the last power; stopping one short keeps the next index
    // inside the array.
    const int below = std::min(int(place), steps - 1);
    const double factor = factors[below] + (place - below) * (factors[below + 1] - factors[below]);
    level = std::uint16_t(std::min(level * factor + 0.5, top));
  }
}
