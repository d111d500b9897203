#pragma once

#include <array>
#include <cstdint>

#include "imaging/bitmap.h"
#include "settings/frame_settings.h"

/// The percentages of red, green, blue, cyan, magenta and yellow that the colours of one sector gain.
using SectorValues = std::array<std::int16_t, 6>;
/// What a frame may hold.
inline constexpr int largestSectorValue = 999;

/// Where red, green, blue, cyan, magenta and yellow lie on the colour circle, in degrees.
inline constexpr std::array<int, 6> channelHues{0, 120, 240, 180, 300, 60};

/// The grid of a selective correction, of either kind. Six sectors stand in the order of the channels, twelve
/// go round the colour circle.
struct SectorGrid {
  int sectors = 6;
  std::array<SectorValues, 12> values{};  ///< 0 beyond `sectors`

  /// Degrees.
  int hueOf(int sector) const { return sectors == 6 ? channelHues.at(sector) : 30 * sector; }
  int sectorOfHue(int degrees) const;
  bool isEmpty() const { return values == SectorGrid().values; }
  bool operator==(const SectorGrid&) const = default;
};

/// Whole degrees; 0 for a grey.
int hueOfColor(RgbColor color);

SectorGrid gridOfLayer(const ColorLayer& layer);
/// The layer takes the grid's kind, and keeps its values for the other kind.
void setGridOfLayer(ColorLayer& layer, const SectorGrid& grid);

enum class SectorChange { hue, saturation, lightness };

/// Changes the colours around `hue`, a multiple of 30 degrees. Positive steps lead on from red towards
/// yellow, and make colours duller and darker.
void stepSector(SectorValues& values, int hue, SectorChange change, int step);
