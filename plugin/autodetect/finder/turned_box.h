#pragma once

#include <array>
#include <cmath>
#include <span>

#include "imaging/geometry/quad.h"

inline double dot(DoublePoint a, DoublePoint b) {
  return a.x * b.x + a.y * b.y;
}
/// Turns a direction clockwise by a quarter.
inline DoublePoint crosswise(DoublePoint direction) {
  return {-direction.y, direction.x};
}

/// A turned rectangle as one angle and the places of its four sides, which the searches move one by one.
struct TurnedBox {
  enum Side { left, top, right, bottom };

  DoublePoint origin{};           ///< of its own axes, in pixels
  double angle = 0;               ///< radians, clockwise
  std::array<double, 4> sides{};  ///< on its own axes

  static TurnedBox upright(const DoubleRect& rect) {
    return {.sides = {rect.x, rect.y, rect.x + rect.width, rect.y + rect.height}};
  }

  double width() const { return sides[right] - sides[left]; }
  double height() const { return sides[bottom] - sides[top]; }
  double area() const { return width() * height(); }
  DoublePoint axisX() const { return {std::cos(angle), std::sin(angle)}; }
  DoublePoint axisY() const { return {-std::sin(angle), std::cos(angle)}; }
  DoublePoint toPixels(DoublePoint own) const { return origin + own.x * axisX() + own.y * axisY(); }
  DoublePoint toOwnAxes(DoublePoint pixel) const;
  DoublePoint centre() const;
  Quad corners() const;
  bool contains(DoublePoint pixel) const;
  /// A negative distance makes it larger.
  TurnedBox inset(double distance) const;
  /// The same rectangle, described with an angle of at most an eighth of a turn.
  TurnedBox levelled() const;
  /// The same rectangle in a picture that is larger by `factor`.
  TurnedBox scaled(double factor) const;
};

/// The box at this angle around some points.
TurnedBox boxAround(std::span<const DoublePoint> points, double angle);
/// The smallest one at any angle, turned by at most an eighth of a turn. The points stand row by row, and
/// from left to right within a row.
TurnedBox smallestBoxAround(std::span<const DoublePoint> points);

bool boxesOverlap(const TurnedBox& a, const TurnedBox& b);
