#pragma once

#include <vector>

#include "platform/progress.h"
#include "retouch/defect_map.h"
#include "retouch/infrared/infrared_tuning.h"

/// A pixel whose infrared is darker than that of the clear film around it, and what that film shows.
struct CoveredPixel {
  int x = 0;
  int clearInfrared = 0;
  int clearGreen = 0, greenDeviation = 0;  ///< as light that passed the film
};

struct ClearFilmLevels {
  /// How much darker than clear film each pixel's infrared is, of 255; `unknownDepth` where it wasn't
  /// examined.
  Image<std::uint8_t> depths;
  std::vector<std::vector<CoveredPixel>> covered;  ///< for each row

  static constexpr std::uint8_t unknownDepth = 255;
};

/// Examines the pixels of `area` that `map` has as clean; those that let almost no infrared through become
/// defects at once. `greenToLight` is the inverse tone table of the second channel.
template <class Sample>
ClearFilmLevels estimateClearFilmLevels(SourceView<Sample> visible, const InfraredPlane<Sample>& infrared,
                                        const Rect& area, const DefectEngineTuning& tuning,
                                        const EngineToneTable& greenToLight, DefectMap& map,
                                        const Progress& progress);
