#pragma once

#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/quad.h"

enum class RegionMode {
  prints = 0,    ///< all of at least 15 mm, row by row, without pages and borders
  film = 1,      ///< pictures of that size inside their mounts and film bases
  negative = 2,  ///< as film, also where the base is only a narrow rim
  // The largest area, fitted to the patches of a calibration target.
  targetPrint = 6,
  targetFilm = 7,
  zoomedTargetPrint = 8,
  zoomedTargetFilm = 9,
  everything = 99,  ///< the largest first
};

/// The cells that a calibration target's quadrilateral is divided into.
struct TargetGrid {
  int columns = 0, rows = 0;
  /// The cells at the left, right and top edge, and the lowest three rows, aren't colour patches.
  bool hasBorder = false;
};
constexpr TargetGrid it8TargetGrid{24, 16, true}, wmProTargetGrid{14, 10, false};

/// Finds the pictures on perforated strips, or else prints by their sides and film by what stands out from an
/// even background; failing that, one large picture on a film's base. The corners are
/// in pixels (see frame_quads.h) and run clockwise from the top left. Those of a target with a border begin
/// at its own top left, however it lies.
std::vector<Quad> detectPictureRegions(const Bitmap& preview, double widthCm, double heightCm,
                                       RegionMode mode, TargetGrid grid = it8TargetGrid);

/// Finds only the pictures on strips of 35 mm film whose perforation shows; the other search begins with
/// them.
std::vector<Quad> detectStripPictures(const Bitmap& preview);
