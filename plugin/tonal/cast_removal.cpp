/*
 * Scales each colour's shadow and highlight between the lowest shadow and highest highlight of the
 * three colours and its own: shadows 10, 20 and 30 become 10, 15 and 20 at 50 percent.
 */
#include "tonal/cast_removal.h"

#include <algorithm>

#include "platform/geometry.h"

void CastRemoval::apply(FrameSettings& frame, int degree) const {
  const int shadow = std::min({own_[1].shadow, own_[2].shadow, own_[3].shadow});
  const int highlight = std::max({own_[1].highlight, own_[2].highlight, own_[3].highlight});
  for (std::size_t color = 1; color < own_.size(); ++color) {
    frame.toneBlocks[color].shadow = toShort(levelAtCastDegree(shadow, own_[color].shadow, degree));
    frame.toneBlocks[color].highlight = toShort(levelAtCastDegree(highlight, own_[color].highlight, degree));
  }
  frame.histogramSetting = std::uint8_t(degree);
}

bool CastRemoval::explains(const FrameSettings& frame) const {
  // The copy differs at most in shadows and highlights.
  FrameSettings expected = frame;
  apply(expected, frame.histogramSetting);
  return expected.toneBlocks == frame.toneBlocks;
}
