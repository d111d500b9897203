#include "tonal/level_markers.h"

#include <algorithm>
#include <cmath>

#include "platform/geometry.h"
#include "tonal/curve_fixpoints.h"

namespace {

double centreOf(const ChannelCurveBlock& block) {
  return (block.shadow + block.highlight) / 2.0;
}

double midtoneReach(const ChannelCurveBlock& block) {
  return block.highlight - leastInputRange / 2.0 - centreOf(block);
}

std::int16_t atMost(int level, int limit) {
  return toShort(std::max(0, std::min(level, limit)));
}

std::int16_t atLeast(int level, int limit) {
  return toShort(std::min(255, std::max(level, limit)));
}

}  // namespace

int midtonesToMarkerLevel(const ChannelCurveBlock& block) {
  const int midtones = std::clamp<int>(block.midtones, -mostMidtones, mostMidtones);
  return int(centreOf(block) + midtoneReach(block) * midtones / mostMidtones + 0.5);
}

int markerLevelToMidtones(int level, const ChannelCurveBlock& block) {
  if (midtoneReach(block) <= 0) return block.midtones;
  const double share = std::clamp((level - centreOf(block)) / midtoneReach(block), -1.0, 1.0);
  return int(std::lround(share * mostMidtones));
}

int markerLevel(const ChannelCurveBlock& block, LevelMarker marker) {
  switch (marker) {
    case LevelMarker::shadow:
      return block.shadow;
    case LevelMarker::midtones:
      return midtonesToMarkerLevel(block);
    case LevelMarker::highlight:
      return block.highlight;
    case LevelMarker::outputMin:
      return block.outputMin;
    case LevelMarker::outputMax:
      return block.outputMax;
    case LevelMarker::compressionMin:
      return block.compressionMin;
    case LevelMarker::compressionMax:
      return block.compressionMax;
  }
  return 0;
}

void moveLevelMarker(ChannelCurveBlock& block, LevelMarker marker, int level,
                     const ChannelCurveBlock& atPress) {
  const int highestMin = std::min(block.outputMax, block.compressionMax) - leastOutputRange;
  const int lowestMax = std::max(block.outputMin, block.compressionMin) + leastOutputRange;
  switch (marker) {
    case LevelMarker::shadow:
      block.shadow = atMost(level, block.highlight - leastInputRange);
      break;
    case LevelMarker::midtones:
      block.midtones = toShort(markerLevelToMidtones(level, block));
      break;
    case LevelMarker::highlight:
      block.highlight = atLeast(level, block.shadow + leastInputRange);
      break;
    case LevelMarker::outputMin:
      block.outputMin = atMost(level, highestMin);
      block.compressionMin = std::min(atPress.compressionMin, block.outputMin);
      break;
    case LevelMarker::outputMax:
      block.outputMax = atLeast(level, lowestMax);
      block.compressionMax = std::max(atPress.compressionMax, block.outputMax);
      break;
    case LevelMarker::compressionMin:
      block.compressionMin = atMost(level, highestMin);
      block.outputMin = std::max(atPress.outputMin, block.compressionMin);
      break;
    case LevelMarker::compressionMax:
      // This one leaves its partner where it has pushed it.
      block.compressionMax = atLeast(level, lowestMax);
      block.outputMax = std::min(block.outputMax, block.compressionMax);
      break;
  }
}

void resetHistogramLevels(FrameSettings& frame, std::uint8_t selection, ChannelCurveBlock working) {
  working.shadow = working.outputMin = working.compressionMin = working.midtones = 0;
  working.highlight = working.outputMax = working.compressionMax = 255;
  working.fixpointLevels = {};
  for (std::size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
    if (!(selection >> channel & 1)) continue;
    // Another curve has nothing left of the global correction.
    if (frame.toneBlocks[channel].outputLevels != working.outputLevels) frame.toneAdjust[channel] = {};
    frame.toneBlocks[channel] = working;
  }
  if (selection == CurveEdit::master || selection == CurveEdit::allColors) storeCurveFixpoints({}, frame);
}
