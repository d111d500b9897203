/*
 * Builds, combines and resizes lookup tables. Reading between two entries goes through
 * interpolate; the reverse question, where a table reaches a value, goes through positionBefore.
 * findInTable gets the entry that positionBefore needs by binary search, composeWithInverse by one
 * forward pass. Inverting a table is composing the table that does nothing with it.
 */
#include "tonal/lookup_table.h"

#include <algorithm>

namespace {

/// The table at a fractional position; at the last entry and beyond it the last entry.
template <class Value>
double interpolate(std::span<const Value> table, double position) {
  const std::size_t index = std::size_t(position);
  if (index + 1 >= table.size()) return double(table.back());
  const double fraction = position - double(index);
  return (1 - fraction) * double(table[index]) + fraction * double(table[index + 1]);
}

/// Where a rising table reaches `value`, given the first entry that isn't below it.
template <class Sample>
double positionBefore(std::span<const Sample> table, std::size_t next, int value) {
  if (next == 0) return 0;
  // This also catches a `value` that no entry reaches, so `table[next]` exists below. On a flat
  // top the answer is the last entry.
  if (value >= table.back()) return double(table.size() - 1);
  const int below = table[next - 1];
  // The entry before `next` is below `value` and the one at `next` isn't, so the divisor is above
  // zero: 15 between 10 and 20 adds 0.5.
  return double(next - 1) + double(value - below) / (table[next] - below);
}

}  // namespace

double findInTable(std::span<const std::uint8_t> table, int value) {
  const auto next = std::ranges::lower_bound(table, value);
  return positionBefore(table, std::size_t(next - table.begin()), value);
}

std::vector<std::uint16_t> buildLinearTable(int length, int maximum) {
  std::vector<std::uint16_t> table(length);
  const std::int64_t last = length - 1;
  // `last / 2` rounds to the nearest: 5 entries up to 255 become 0, 64, 128, 191, 255. 64 bits
  // hold products such as 65535 * 65535. `length` must be at least 2, because `last` divides.
  for (std::int64_t i = 0; i < length; ++i) table[i] = std::uint16_t((last / 2 + i * (maximum - 1)) / last);
  return table;
}

template <class Value, class Position>
std::vector<Value> composeWithInverse(std::span<const Value> table, std::span<const Position> before) {
  std::vector<Value> result(table.size());
  std::size_t next = 0;
  // Both `i` and `before` rise, so `next` never goes back. With `before` 0, 2, 4, 6 and `table` 0,
  // 10, 20, 30, entry 3 is reached at position 1.5 and becomes 15.
  for (std::size_t i = 0; i < result.size(); ++i) {
    while (next < before.size() && before[next] < i) ++next;
    result[i] = static_cast<Value>(interpolate(table, positionBefore(before, next, int(i))) + 0.5);
  }
  return result;
}

template std::vector<std::uint8_t> composeWithInverse(std::span<const std::uint8_t>,
                                                      std::span<const std::uint8_t>);
template std::vector<std::uint8_t> composeWithInverse(std::span<const std::uint8_t>,
                                                      std::span<const std::uint16_t>);
template std::vector<std::uint16_t> composeWithInverse(std::span<const std::uint16_t>,
                                                       std::span<const std::uint16_t>);

std::vector<std::uint16_t> invertTable16(std::span<const std::uint16_t> table) {
  const std::vector<std::uint16_t> positions = buildLinearTable(int(table.size()), int(table.size()));
  return composeWithInverse<std::uint16_t, std::uint16_t>(positions, table);
}

std::vector<std::uint16_t> resampleTable16(std::span<const std::uint16_t> table, int range, int count,
                                           int levels) {
  std::vector<std::uint16_t> result(count);
  // From 256 to 65536 levels the factor is 65535 / 255 = 257, which keeps the top level at the
  // top.
  const double scale = levels == range ? 1 : double(levels - 1) / (range - 1);
  for (int i = 0; i < count; ++i) {
    const double position = double(i) * double(table.size() - 1) / (count - 1);
    result[i] = std::uint16_t(interpolate(table, position) * scale + 0.5);
  }
  return result;
}
