#pragma once

#include <vector>

#include "imaging/statistics/preview_measurements.h"

/// A frame on a negative as a grid of small areas. Each has the median of its pixels, so that grain, dust,
/// pinholes and the fringes of a JPEG file don't count.
struct FilmAreas {
  struct Area {
    Rgb16 color{};
    /// It is 0 for what is no film, and fades towards the frame's edge, so that moving one changes little.
    float weight = 0;
  };
  int columns = 0, rows = 0;
  std::vector<Area> areas{};  ///< They stand row by row.
};

/// No part of a picture is this much denser than its clearest; only the holder is.
constexpr double holderDensity = 2;

/// Leaves out `borderPercent` of the frame, the holder, and the holes in a film with an orange mask.
FilmAreas measureFilmAreas(const PreviewPictures& pictures, const TurnedArea& frame, int borderPercent,
                           double sourceGamma);
