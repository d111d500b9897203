#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "colormanagement/transforms/color_transform.h"
#include "imaging/image_view.h"

/// L*, a*, b* with 16 bits, as `ColorTransform` has them.
using Lab16 = std::array<std::uint16_t, 3>;

/// A CMYK separation on grids of 33 x 33 x 33 nodes, so that no pixel needs the colour library. Inks are
/// amounts: 0 is the bare paper.
class SeparationTables {
 public:
  /// It takes the contents of an ".ast" file. Throws `DataError` when they are damaged or can't separate.
  explicit SeparationTables(std::span<const std::byte> file);
  /// Computes the tables of a CMYK profile. Throws `DataError` when it is none.
  SeparationTables(const CblIcmProfile& profile, RenderingIntent intent);

  /// One row of L*a*b* to cyan, magenta, yellow and black. Sample is std::uint8_t or std::uint16_t.
  template <class Sample>
  void separateRow(ImageView<const std::uint16_t> lab, ImageView<Sample> inks, SampleLayout layout) const;

  /// Tells whether the inks can print the colour; true when the separation doesn't say.
  bool isInSeparationGamut(const Lab16& color) const;

  /// Only files have the reverse table; a profile knows the look of its inks better.
  bool hasReverseTable() const { return !reverse_.empty(); }
  /// The look of cyan, magenta and yellow together, and that of black alone. All rows are interleaved.
  void unseparateCmyk8(ImageView<const std::uint8_t> inks, ImageView<std::uint16_t> colorLab,
                       ImageView<std::uint8_t> blackLab) const;

 private:
  std::vector<std::uint8_t> forward_;    ///< by L*, a*, b*: 255 minus each ink
  std::vector<std::uint8_t> reverse_;    ///< by 255 minus C, M, Y: L*a*b*; then the same by 255 minus K
  std::vector<std::uint8_t> gamutMask_;  ///< a bit for each forward node, the highest first; set = printable
};
