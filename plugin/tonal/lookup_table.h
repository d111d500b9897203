#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Tools for lookup tables. Where two tables work together they have equally many entries, and the values of
// the first index the second.

/// Fractional position at which a rising table reaches `value`.
double findInTable(std::span<const std::uint8_t> table, int value);

/// The table that does nothing: `length` entries from 0 to `maximum` - 1.
std::vector<std::uint16_t> buildLinearTable(int length, int maximum);

/// The value that `table` has where the rising table `before` reaches i, for every entry i: after a picture
/// went through `before`, the result gives it the tones of `table` alone.
template <class Value, class Position>
std::vector<Value> composeWithInverse(std::span<const Value> table, std::span<const Position> before);
/// The inverse of a rising table.
std::vector<std::uint16_t> invertTable16(std::span<const std::uint16_t> table);

/// The same curve with `count` entries, its `range` levels scaled to `levels`.
std::vector<std::uint16_t> resampleTable16(std::span<const std::uint16_t> table, int range, int count,
                                           int levels);
