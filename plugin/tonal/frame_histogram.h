#pragma once

#include "imaging/preview_pictures.h"
#include "imaging/statistics/bitmap_statistics.h"
#include "settings/frame_settings.h"

struct HistogramRequest {
  bool fromInput = true;  ///< the uncorrected preview; otherwise the corrected one
  bool wholePreview = false;
  int marginPercent = 0;  ///< left out, see `shrinkByBorder`
  /// Without it, red, green and blue count as the eye weighs them. Several threads call it at once.
  GreyValue16 lightness = {};
  /// While bars follow a drag, one row of a large frame stands for several.
  bool isQuick = false;
};

/// 30, 59 and 11 percent, at any depth.
constexpr int lightnessOfRgb(int red, int green, int blue) {
  return (77 * red + 151 * green + 28 * blue) / 256;
}

/// Counts the preview's pixels inside the turned frame, inverted when the frame is. All counts are 0 without
/// a preview.
DibHistograms FrameHistogram(const PreviewPictures& pictures, const FrameSettings& frame,
                             const HistogramRequest& request = {});
