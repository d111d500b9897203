#include "mainwindow/frames/change_flags.h"

#include <algorithm>

#include "tonal/tone_changes.h"

namespace {

bool isAnySet(const auto& values) {
  return std::ranges::any_of(values, [](int value) { return value != 0; });
}

}  // namespace

void updateFrameChangeFlags(FrameSettings& frame, const FrameSettings& plain) {
  const bool hasGrid = frame.selectiveKind == SelectiveKind::sixSectors ? isAnySet(frame.cm6Gains)
                                                                        : isAnySet(frame.cm12Values);
  frame.colorChangedFlag = hasGrid || frame.cm6SectorBytes != plain.cm6SectorBytes ||
                           isAnySet(frame.cm6SectorExtras) || isAnySet(frame.sixColorShift);

  frame.curveChangedFlag = frame.levelsChangedFlag = frame.toneAdjustChangedFlag = 0;
  const bool isColor = frame.colorMode == FrameColorMode::color;
  for (int channel = isColor ? 1 : 0; channel < (isColor ? 4 : 1); ++channel) {
    const ToneChanges changes = toneChangesOf(frame, channel, plain);
    frame.curveChangedFlag |= changes.curve;
    frame.levelsChangedFlag |= changes.levels;
    frame.toneAdjustChangedFlag |= changes.global;
  }
}
