#pragma once

#include <array>
#include <cstdint>

/// The `FrameSettings::sixColorShift` that brings the measured saturation of each hue towards a target, which
/// grows with `strength` (-50 to 50).
std::array<std::int16_t, 6> computeSixCorrectionValues(const std::array<int, 6>& measured, int strength);
