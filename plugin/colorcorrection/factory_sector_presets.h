#pragma once

#include <span>

#include "colorcorrection/sector_grid.h"
#include "platform/string_table.h"

/// A preset of one sector that comes with the program. Its place in the table is its record's id.
struct FactorySectorPreset {
  enum Hue { red = 0, yellow = 60, green = 120, cyan = 180, blue = 240, magenta = 300 };

  Hue hue;
  Text name;
  SectorValues values;
};

std::span<const FactorySectorPreset> factorySectorPresets(int sectors);
