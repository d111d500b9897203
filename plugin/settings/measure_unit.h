#pragma once

#include <cstdint>

/// The numbers are stored.
enum class MeasureUnit : std::int8_t { inch = 0, centimeter = 1, pica = 2, point = 3, pixel = 4 };
