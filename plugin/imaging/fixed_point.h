#pragma once

#include <cstdint>

// Signed numbers with 16 bits behind the point. Values that don't fit become the nearest that does.

std::int32_t doubleToFixed(double value);
double fixedToDouble(std::int32_t value);

/// a / b; 0 when b is 0.
std::int32_t fixedRatio(std::int32_t a, std::int32_t b);

/// A whole number times a fixed-point one, rounded to a whole number.
std::int32_t fixedMultiply(std::int32_t whole, std::int32_t factor);
