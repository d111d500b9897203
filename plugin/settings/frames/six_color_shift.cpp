#include "settings/frames/six_color_shift.h"

#include <algorithm>
#include <cmath>

std::array<std::int16_t, 6> computeSixCorrectionValues(const std::array<int, 6>& measured, int strength) {
  const int target = int(40 * std::pow(4, std::clamp(strength, -50, 50) / 50.0));
  std::array<std::int16_t, 6> shifts{};
  std::ranges::transform(measured, shifts.begin(), [=](int value) {
    const double saturation = std::max(value, 1);
    const double shift = saturation < target ? (target - saturation) * 30 / saturation + 0.5
                                             : (saturation - target + 1) * -0.5;
    return std::int16_t(std::clamp(shift, -25.0, 200.0));
  });
  return shifts;
}
