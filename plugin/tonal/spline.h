#pragma once

#include <cstdint>
#include <span>

// Natural cubic splines as lookup tables. The first entry of `out` is the curve at the first point, the last
// one at the last point, the others are equally spaced between them; values are cut off, not rounded. There
// are 2 to 98 points with rising x; an x that does not rise is taken as its predecessor + 1.

void sampleSplineTo8BitTable(std::span<const int> x, std::span<const int> y, std::span<std::uint8_t> out);
void sampleIntSplineTo16BitTable(std::span<const int> x, std::span<const int> y,
                                 std::span<std::uint16_t> out);
void sampleSplineTo16BitTable(std::span<const double> x, std::span<const double> y,
                              std::span<std::uint16_t> out);
