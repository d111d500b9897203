#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "imaging/image_view.h"

/// Colours by colours: a grid of 33 x 33 x 33 nodes, each with a red, green and blue. In between the values
/// are interpolated on tetrahedra. Sample is std::uint8_t or double (0 to 1).
template <class Sample>
class ColorTable {
 public:
  static constexpr int nodes = 33;
  static constexpr std::size_t valueCount = std::size_t(nodes) * nodes * nodes * 3;
  using Color = std::array<Sample, 3>;

  /// The table that changes nothing.
  ColorTable();

  /// What a node stands for, on each axis.
  static Sample nodeValue(int node);

  Color operator()(const Color& color) const;

  /// The table as pixels of three samples each, by red, then green, then blue, so that all of it can be sent
  /// through a correction.
  std::vector<Sample>& values() { return values_; }
  const std::vector<Sample>& values() const { return values_; }

 private:
  std::vector<Sample> values_;
};

/// Sends the first three channels of every pixel through the table, in place.
void applyColorTable(const ColorTable<std::uint8_t>& table, ImageView<std::uint8_t> rows,
                     SampleLayout layout);
