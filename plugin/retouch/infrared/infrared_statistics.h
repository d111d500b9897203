#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "imaging/scratch_picture.h"
#include "platform/geometry.h"
#include "retouch/infrared/infrared_plane.h"

/// What is true of a whole scan, whatever the settings.
struct InfraredStatistics {
  /// For each visible channel, how much of it shows in the infrared; none when no such rule holds.
  std::vector<double> crosstalk;
  /// How far the strongest defects stand out of the infrared, of 255; -1 when it isn't known.
  double residueLevel = -1;
  /// The picture without the rows and columns at its edges that no light came through.
  Rect exposed;
};

/// The pictures have one size and depth. Throws `WorkFailed` or `WorkCancelled`.
InfraredStatistics gatherStatistics(const ScratchPicture& visible, const ScratchPicture& infrared,
                                    Point shift, Progress& progress);

using ResidueHistogram = std::array<std::int64_t, 256>;

/// The mean of the highest `percent` of the residues, each bin counting by its square root.
double residueLevel(ResidueHistogram histogram, int percent);
