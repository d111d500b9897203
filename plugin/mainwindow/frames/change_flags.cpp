#include "mainwindow/frames/change_flags.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "tonal/curve_block.h"

namespace {

constexpr std::array straightPercents = {100, 87, 75, 50, 25, 12, 0};

bool isAnySet(const auto& values) {
  return std::ranges::any_of(values, [](int value) { return value != 0; });
}

/// A point that the user can't tell from the straight line by its percentages doesn't count.
bool isCurveBent(const ChannelCurveBlock& block) {
  for (int index = 0; index < int(straightPercents.size()); ++index) {
    const CurvePoint adjusted = adjustedCurvePoint(index, block);
    for (const int level : {int(block.inputLevels[index]), int(block.outputLevels[index]),
                            int(adjusted.input), int(adjusted.output)}) {
      if (std::lround((255 - level) / 2.55) != straightPercents[index]) return true;
    }
  }
  return false;
}

bool areLevelsSet(const ChannelCurveBlock& block, const ChannelCurveBlock& plain) {
  return block.shadow != 0 || block.highlight != 255 || block.outputMin != plain.outputMin ||
         block.outputMax != plain.outputMax || block.compressionMin != plain.compressionMin ||
         block.compressionMax != plain.compressionMax;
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
    frame.curveChangedFlag |= isCurveBent(frame.toneBlocks[channel]);
    frame.levelsChangedFlag |= areLevelsSet(frame.toneBlocks[channel], plain.toneBlocks[channel]);
    frame.toneAdjustChangedFlag |= isAnySet(std::span(frame.toneAdjust[channel]).subspan(1, 5));
  }
}
