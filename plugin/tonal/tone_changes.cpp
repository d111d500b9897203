/*
 * Tells which groups of tone settings a channel uses, by testing its curve against fixed
 * percentages, its levels partly against a frame of defaults and its global correction against
 * zero.
 */
#include "tonal/tone_changes.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "tonal/curve_block.h"

namespace {

constexpr std::array straightPercents = {100, 87, 75, 50, 25, 12, 0};

/// A point that the user can't tell from the straight line by its percentages doesn't count.
bool isCurveBent(const ChannelCurveBlock& block) {
  for (int index = 0; index < int(straightPercents.size()); ++index) {
    const CurvePoint adjusted = adjustedCurvePoint(index, block);
    for (const int level : {int(block.inputLevels[index]), int(block.outputLevels[index]),
                            int(adjusted.input), int(adjusted.output)}) {
      // At the middle point, levels 127 and 128 both round to 50 percent and pass as straight; 126
      // gives 51 and 129 gives 49.
      if (std::lround((255 - level) / 2.55) != straightPercents[index]) return true;
    }
  }
  return false;
}

bool areLevelsSet(const ChannelCurveBlock& block, const ChannelCurveBlock& plain) {
  // Shadow and highlight are compared with the ends of the scale, so a user default that moves
  // them still counts as set.
  return block.shadow != 0 || block.highlight != 255 || block.outputMin != plain.outputMin ||
         block.outputMax != plain.outputMax || block.compressionMin != plain.compressionMin ||
         block.compressionMax != plain.compressionMax;
}

}  // namespace

ToneChanges toneChangesOf(const FrameSettings& frame, int channel, const FrameSettings& plain) {
  const auto isSet = [](int value) { return value != 0; };
  // Entry 0 of `toneAdjust` is not looked at.
  return {.curve = isCurveBent(frame.toneBlocks[channel]),
          .levels = areLevelsSet(frame.toneBlocks[channel], plain.toneBlocks[channel]),
          .global = std::ranges::any_of(std::span(frame.toneAdjust[channel]).subspan(1, 5), isSet)};
}
