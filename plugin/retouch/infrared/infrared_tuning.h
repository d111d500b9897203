#pragma once

#include "retouch/infrared/infrared_scan.h"
#include "retouch/infrared/infrared_statistics.h"
#include "settings/frame_settings.h"

/// Dirt that leaves no more than this level of 255 in the infrared hides the picture.
constexpr int opaqueInfraredLevel = 80;

/// What the filter works with, in place of the user's two numbers. Levels are of 255.
struct DefectEngineTuning {
  /// The dyes show too much in the infrared to be taken out; the filter is more careful instead.
  bool hasStrongCrosstalk = false;
  int levelTolerance = 0;     ///< how much darker than clear film the infrared of a clean pixel may be
  double spread = 0;          ///< surroundings that deviate less are flat
  double leastDeviation = 0;  ///< in samples; where they deviate less, filling is better than brightening
  double radius = 0;          ///< half the distance in which clear film is looked for
  double contrastFactor = 0;  ///< the most that a pixel is brightened
  double extraSpread = 0;     ///< blur of the infrared; 0 for most scanners

  int windowRadius() const { return int(2 * radius + 0.5); }
};

DefectEngineTuning deriveTuning(const DefectRemovalSettings& settings, const InfraredScan& scan,
                                const InfraredStatistics& statistics);

/// Sets `infraredThreshold` and `infraredExtent`.
void estimateAutomaticStrength(DefectRemovalSettings& settings, const InfraredScan& scan,
                               const InfraredStatistics& statistics);

/// The largest shift between infrared and picture that the scanner may have, to either side.
Point alignmentSearchRange(const InfraredScan& scan);
