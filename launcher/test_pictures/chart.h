#pragma once

#include <cstdint>

#include "interfaces/acquire.h"

/// A sample of the picture that is delivered, in the host's form and with 16 bits: eight bars, white, yellow,
/// cyan, green, magenta, red, blue and black, which fade to black in the lower half. `x` and `y` go from 0 to
/// 1.
std::uint16_t chartSample(ImageMode mode, int plane, double x, double y);
