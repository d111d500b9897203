#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "imaging/geometry/quad.h"

/// Sums up points, to tell where they lie and in which direction they stretch.
class PointSpread {
 public:
  void add(DoublePoint point) { addRow(point, 1); }
  /// Adds the pixels of a row around its middle.
  void addRow(DoublePoint middle, double length) {
    count_ += length;
    sum_ = sum_ + length * middle;
    xx_ += length * (middle.x * middle.x + (length * length - 1) / 12);
    xy_ += length * middle.x * middle.y;
    yy_ += length * middle.y * middle.y;
  }

  double count() const { return count_; }
  DoublePoint centre() const { return 1 / count_ * sum_; }
  DoublePoint longAxis() const {
    const auto [xx, xy, yy] = variances();
    const double angle = std::atan2(2 * xy, xx - yy) / 2;
    return {std::cos(angle), std::sin(angle)};
  }
  /// The longer and the shorter side of the rectangle whose pixels would spread alike.
  DoublePoint sides() const {
    const auto [xx, xy, yy] = variances();
    const double mean = (xx + yy) / 2, apart = std::hypot((xx - yy) / 2, xy);
    return {std::sqrt(12 * (mean + apart) + 1), std::sqrt(12 * std::max(mean - apart, 0.0) + 1)};
  }

 private:
  std::array<double, 3> variances() const {
    const auto [x, y] = centre();
    return {xx_ / count_ - x * x, xy_ / count_ - x * y, yy_ / count_ - y * y};
  }

  double count_ = 0, xx_ = 0, xy_ = 0, yy_ = 0;
  DoublePoint sum_{};
};
