#pragma once

#include <cstdint>

/// Pixel position.
struct Point {
  std::int32_t x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

/// Pixel rectangle; right and bottom are exclusive.
struct Rect {
  std::int32_t left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const Rect&) const = default;
};

/// Position in the 16-bit coordinates that records and the host use.
struct ShortPoint {
  std::int16_t v = 0, h = 0;
  bool operator==(const ShortPoint&) const = default;
};

/// Rectangle in the 16-bit coordinates that records and the host use; right and bottom are exclusive.
struct ShortRect {
  std::int16_t top = 0, left = 0, bottom = 0, right = 0;
  bool operator==(const ShortRect&) const = default;
};

struct DoublePoint {
  double x = 0, y = 0;
  bool operator==(const DoublePoint&) const = default;
};

/// Rectangle in image units, mostly inches.
struct DoubleRect {
  double x = 0, y = 0, width = 0, height = 0;
  bool operator==(const DoubleRect&) const = default;
};
