#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

#include "imaging/parallel_rows.h"

template <std::size_t dimensions>
using GridPoint = std::array<double, dimensions>;

template <std::size_t dimensions>
struct GridBox {
  GridPoint<dimensions> low, high;

  static GridBox around(const GridPoint<dimensions>& point) { return {point, point}; }
  void include(const GridPoint<dimensions>& point) {
    for (std::size_t i = 0; i < dimensions; ++i) {
      low[i] = std::min(low[i], point[i]);
      high[i] = std::max(high[i], point[i]);
    }
  }
};

/// Nodes at even distances in a box. They are numbered with the first dimension running fastest, and a cell
/// has the number of its lowest node.
template <std::size_t dimensions>
struct RegularGrid {
  using Point = GridPoint<dimensions>;
  static constexpr std::size_t cornerCount = 1 << dimensions;

  GridBox<dimensions> box;
  std::size_t nodesPerSide;

  /// Tells how the number of a node grows with one step along a dimension.
  std::size_t stride(std::size_t dimension) const {
    std::size_t product = 1;
    while (dimension-- > 0) product *= nodesPerSide;
    return product;
  }
  std::size_t nodeCount() const { return stride(dimensions); }
  std::size_t coordinate(std::size_t node, std::size_t dimension) const {
    return node / stride(dimension) % nodesPerSide;
  }
  double step(std::size_t dimension) const {
    return (box.high[dimension] - box.low[dimension]) / double(nodesPerSide - 1);
  }
  /// Each bit of `corner` stands for a step along its dimension.
  std::size_t cornerOffset(std::size_t corner) const {
    std::size_t offset = 0;
    for (std::size_t i = 0; i < dimensions; ++i) offset += (corner >> i & 1) * stride(i);
    return offset;
  }

  Point position(std::size_t node) const {
    Point point;
    for (std::size_t i = 0; i < dimensions; ++i)
      point[i] = box.low[i] + double(coordinate(node, i)) * step(i);
    return point;
  }

  struct Place {
    std::size_t cell = 0;
    Point fractions{};
  };
  /// A point outside the box counts as the nearest one inside.
  Place locate(const Point& point) const {
    Place place;
    for (std::size_t i = 0; i < dimensions; ++i) {
      const double steps = (point[i] - box.low[i]) / step(i);
      const double inside = steps > 0 ? std::min(steps, double(nodesPerSide - 1)) : 0;
      const std::size_t index = std::min(std::size_t(inside), nodesPerSide - 2);
      place.cell += index * stride(i);
      place.fractions[i] = inside - double(index);
    }
    return place;
  }
};

/// A function with as many outputs as inputs that is known at the nodes of a grid, and linear in each of the
/// simplexes around a cell's diagonal.
template <std::size_t dimensions>
class CblDataInterpolator {
 public:
  using Point = GridPoint<dimensions>;

  explicit CblDataInterpolator(const RegularGrid<dimensions>& grid)
      : grid_(grid), values_(grid.nodeCount()) {}

  const RegularGrid<dimensions>& grid() const { return grid_; }
  Point value(std::size_t node) const {
    Point point;
    std::ranges::copy(values_[node], point.begin());
    return point;
  }
  void setValue(std::size_t node, std::size_t output, double value) { values_[node][output] = float(value); }

  /// Replaces the value of every node by `change(value, position)`, on all processors.
  template <class Change>
  void resetValues(const Change& change) {
    parallelRows(int(values_.size()), [&](int index) {
      const auto node = std::size_t(index);
      const Point changed = change(value(node), grid_.position(node));
      for (std::size_t i = 0; i < dimensions; ++i) setValue(node, i, changed[i]);
    });
  }

  Point interpolate(const Point& input) const {
    auto [node, fractions] = grid_.locate(input);
    Point output{};
    double previous = 1;
    for (std::size_t taken = 0;; ++taken) {
      const auto largest = std::ranges::max_element(fractions);
      const double fraction = taken < dimensions ? *largest : 0;
      for (std::size_t i = 0; i < dimensions; ++i) output[i] += (previous - fraction) * values_[node][i];
      if (taken == dimensions) return output;
      node += grid_.stride(std::size_t(largest - fractions.begin()));
      previous = fraction;
      *largest = -1;
    }
  }

 private:
  RegularGrid<dimensions> grid_;
  std::vector<std::array<float, dimensions>> values_;
};
