#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <variant>

#include "colorcorrection/mask_region.h"
#include "platform/geometry.h"

// Grids of selective colour corrections: for every hue sector the percentages of red, green, blue, cyan,
// magenta and yellow that its colours gain.

/// Sectors in the order red, green, blue, cyan, magenta, yellow.
using Cm6Grid = std::array<std::int16_t, 36>;
/// Sectors around the colour circle: red, red-yellow, yellow, yellow-green, green, and so on to magenta-red.
using Cm12Grid = std::array<std::int16_t, 72>;

/// Turns the red, green and blue of a sector into the two inks that make them, unless it changes neither of
/// these.
Cm12Grid mergeCm12Adjustments(const Cm12Grid& grid);

/// A grid as factors: for red, green, blue, cyan, magenta and yellow those of the sectors around the colour
/// circle.
template <std::size_t sectors>
using SectorGains = std::array<std::array<double, sectors>, 6>;

/// A selective colour correction that is ready for pixels. It never changes, and any number of threads may
/// use it.
class CorrectionLayer {
 public:
  /// Without a mask it acts on all pixels.
  explicit CorrectionLayer(const Cm6Grid& grid, std::shared_ptr<const MaskRegion> mask = nullptr);
  explicit CorrectionLayer(const Cm12Grid& grid, std::shared_ptr<const MaskRegion> mask = nullptr);

  /// It answers false when it leaves all colours as they are.
  bool isActive() const { return isActive_; }

  /// Corrects a row that holds all red, then all green, then all blue samples. `first` is the place of its
  /// first pixel in the mask. Sample is std::uint8_t or std::uint16_t.
  template <class Sample>
  void correctRow(std::span<Sample> row, Point first = {}) const;

 private:
  std::variant<SectorGains<6>, SectorGains<12>> gains_;
  bool isActive_;
  std::shared_ptr<const MaskRegion> mask_;
};
