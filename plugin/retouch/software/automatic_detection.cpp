/*
 * Derives the detection settings from the resolution and from the picture's own contrasts. The
 * resolution gives the defect size, which must be set first because it is also the distance at
 * which pixels are compared; a high percentile of their differences then becomes the threshold.
 */
#include "retouch/software/automatic_detection.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "retouch/software/directional_scan.h"

namespace {

using Histogram = std::array<std::int64_t, 256>;

int defectSizeFor(int resolution) {
  // 600 or less gives 1, 601 gives 2, and more than 4400 gives 12.
  constexpr std::array limits{600, 900, 1200, 1600, 2000, 2400, 2800, 3200, 3600, 4000, 4400};
  return 1 + int(std::ranges::lower_bound(limits, resolution) - limits.begin());
}

/// Tells how much pixels differ, in their strongest channel, from those `gap` farther right.
Histogram gapHistogram(ImageView<const std::uint8_t> detail, int gap) {
  Histogram histogram{};
  for (int y = gap; y < detail.rows - gap; ++y) {
    // The middle of each pair keeps `gap` pixels away from the sides. A detail too small for that
    // leaves the histogram empty.
    for (int x = gap - gap / 2; x < detail.width - gap - gap / 2; ++x) {
      int difference = 0;
      for (int c = 0; c < detail.channels; ++c) {
        difference = std::max(difference, std::abs(detail.plane(y, c)[x] - detail.plane(y, c)[x + gap]));
      }
      ++histogram[difference];
    }
  }
  return histogram;
}

/// It gives 0 for an empty histogram.
int histogramPercentile(Histogram histogram, int percent) {
  std::partial_sum(histogram.begin(), histogram.end(), histogram.begin());
  const auto above = std::ranges::upper_bound(histogram, histogram.back() * percent / 100);
  return above == histogram.end() ? 0 : int(above - histogram.begin());
}

}  // namespace

void estimateDetectionSettings(DefectRemovalSettings& settings, ImageView<const std::uint8_t> detail,
                               int resolution) {
  settings.defectSize = defectSizeFor(resolution);
  settings.detection =
      detectionForThreshold(histogramPercentile(gapHistogram(detail, settings.defectSize), 95));
  // A detection of 1 to 100 gives 99 down to 21, so the intensity never reaches 100.
  settings.intensity = (256 - 2 * settings.detection) * 100 / 256;
  settings.defectType = DefectType::all;
}
