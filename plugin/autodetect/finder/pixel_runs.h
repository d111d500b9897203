#pragma once

#include <cstdint>
#include <vector>

#include "imaging/image.h"

/// Marked pixels next to each other in a row.
struct PixelRun {
  int y, first, last;  ///< `last` is behind the run.
  std::size_t root;    ///< The first run of the area that this one belongs to.
};

/// Lists the runs of the value 1 row by row. Runs that touch along a side belong to one area.
std::vector<PixelRun> connectedRuns(const Image<std::uint8_t>& mask);
