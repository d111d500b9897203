#pragma once

#include <cstdint>

// Signed numbers with 16 bits behind the point. Values that don't fit become the nearest that does.

std::int32_t doubleToFixed(double value);
