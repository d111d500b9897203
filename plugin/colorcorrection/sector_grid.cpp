#include "colorcorrection/sector_grid.h"

#include <algorithm>
#include <cmath>

#include "imaging/numbers/hue.h"

namespace {

constexpr int halfTurn = 180, channelDistance = 60;

/// `hue` is a multiple of 60 degrees, in any turn.
int channelAt(int hue) {
  return int(std::ranges::find(channelHues, (hue + 720) % 360) - channelHues.begin());
}

void add(SectorValues& values, int hue, int amount) {
  std::int16_t& value = values[channelAt(hue)];
  value = std::int16_t(std::clamp(value + amount, -largestSectorValue, largestSectorValue));
}

/// Moves colour from one channel to another. Red, green and blue are two inks each, so an ink takes twice as
/// much.
void exchange(SectorValues& values, int from, int to, int amount) {
  const auto weight = [](int hue) { return channelAt(hue) < 3 ? 1 : 2; };
  add(values, from, -amount * weight(from));
  add(values, to, amount * weight(to));
}

/// A turn to the other side is taken back before one to this side begins.
void turnPureSector(SectorValues& values, int hue, int step) {
  const int side = step > 0 ? channelDistance : -channelDistance;
  if (values[channelAt(hue - side)] > 0) {
    exchange(values, hue - side, hue, std::abs(step));
  } else {
    exchange(values, hue, hue + side, std::abs(step));
  }
}

}  // namespace

int SectorGrid::sectorOfHue(int degrees) const {
  if (sectors == 12) return (degrees + 15) / 30 % 12;
  return channelAt((degrees + 30) / channelDistance * channelDistance);
}

int hueOfColor(RgbColor color) {
  const HslColor hsl = colorToHueSaturation({color.red / 255.0, color.green / 255.0, color.blue / 255.0});
  return int(std::lround(hsl.hue * 360)) % 360;
}

SectorGrid gridOfLayer(const ColorLayer& layer) {
  SectorGrid grid{layer.kind == SelectiveKind::sixSectors ? 6 : 12};
  const std::int16_t* values =
      grid.sectors == 6 ? layer.sixSectorValues.data() : layer.twelveSectorValues.data();
  for (int sector = 0; sector < grid.sectors; ++sector) {
    std::copy_n(values + 6 * sector, 6, grid.values[sector].begin());
  }
  return grid;
}

void setGridOfLayer(ColorLayer& layer, const SectorGrid& grid) {
  layer.kind = grid.sectors == 6 ? SelectiveKind::sixSectors : SelectiveKind::twelveSectors;
  std::int16_t* values = grid.sectors == 6 ? layer.sixSectorValues.data() : layer.twelveSectorValues.data();
  for (int sector = 0; sector < grid.sectors; ++sector)
    std::ranges::copy(grid.values[sector], values + 6 * sector);
}

void stepSector(SectorValues& values, int hue, SectorChange change, int step) {
  // A mixed sector lies between two channels; for a pure one both are its own.
  const int before = hue / channelDistance * channelDistance, after = 2 * hue - before;
  const bool isPure = before == after;
  if (change == SectorChange::lightness) {
    add(values, before, step);
    add(values, before + halfTurn, step);
  } else if (change == SectorChange::saturation && isPure) {
    exchange(values, hue, hue + halfTurn, step);
  } else if (change == SectorChange::saturation) {
    for (const int neighbour : {before, after}) {
      add(values, neighbour, -step);
      add(values, neighbour + halfTurn, step);
    }
  } else if (isPure) {
    turnPureSector(values, hue, step);
  } else {
    add(values, before - channelDistance, -step);
    add(values, after + channelDistance, step);
  }
}
