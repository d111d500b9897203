#include "tonal/expert_rows.h"

#include <algorithm>
#include <cmath>

#include "tonal/curve_fixpoints.h"
#include "tonal/level_numbers.h"
#include "tonal/lookup_table.h"

namespace {

using Block = ChannelCurveBlock;

/// Gives the field of one of the rows between the points and the fixpoints.
std::int16_t Block::*fieldOf(int row) {
  constexpr std::array fields = {&Block::outputMin, &Block::outputMax, &Block::shadow,    &Block::highlight,
                                 &Block::shadows,   &Block::midtones,  &Block::highlights};
  return fields.at(row - ExpertRows::outputMin);
}

int limited(const Block& block, int row, int value) {
  switch (row) {
    case ExpertRows::outputMin:
      return std::min(value, block.outputMax - leastOutputRange);
    case ExpertRows::outputMax:
      return std::max(value, block.outputMin + leastOutputRange);
    case ExpertRows::shadow:
      return std::min(value, block.highlight - leastInputRange);
    case ExpertRows::highlight:
      return std::max(value, block.shadow + leastInputRange);
    case ExpertRows::midtones:
      return std::clamp(value, -mostMidtones, mostMidtones);
    default:
      return std::clamp(value, -mostContrast, mostContrast);
  }
}

int pointOf(int row, bool rgbModel) {
  return rgbModel ? row : curvePointCount - 1 - row;
}

int fixpointOf(int row) {
  return (row - ExpertRows::firstFixpoint) / 2;
}

bool isTarget(int row) {
  return (row - ExpertRows::firstFixpoint) % 2 == 1;
}

}  // namespace

int ExpertRows::read(const FrameSettings& frame, int channel, int row, bool rgbModel) const {
  const Block& block = frame.toneBlocks.at(channel);
  if (row < outputMin) return shownLevel(adjustedCurvePoint(pointOf(row, rgbModel), block).output, rgbModel);
  if (isSlider(row)) return block.*fieldOf(row);
  if (row < firstFixpoint) return shownLevel(block.*fieldOf(row), rgbModel);
  const CurveFixpoint& levels = block.fixpointLevels.at(fixpointOf(row));
  if (!isTarget(row)) return shownLevel(levels.input, rgbModel);
  const std::vector<std::uint8_t> table = buildGradationTableNoFixpoints(channel, frame, conditions_);
  return shownLevel(table[std::clamp<int>(levels.output, 0, 255)], rgbModel);
}

void ExpertRows::write(FrameSettings& frame, int channel, int row, bool rgbModel, int number) const {
  Block& block = frame.toneBlocks.at(channel);
  if (!isSlider(row)) number = std::clamp(number, 0, highestShownLevel(rgbModel));
  if (row < outputMin) {
    setCurvePointOutput(block, pointOf(row, rgbModel), levelOfShown(number, rgbModel));
  } else if (row < firstFixpoint) {
    block.*fieldOf(row) =
        toShort(limited(block, row, isSlider(row) ? number : limitOfShown(number, rgbModel)));
    if (row == midtones) respaceCurvePointInputs(block);
  } else {
    writeFixpoint(frame, channel, row, limitOfShown(number, rgbModel));
  }
}

void ExpertRows::writeFixpoint(FrameSettings& frame, int channel, int row, int level) const {
  CurveFixpoint& levels = frame.toneBlocks.at(channel).fixpointLevels.at(fixpointOf(row));
  if (isTarget(row)) {
    const std::vector<std::uint8_t> table = buildGradationTableNoFixpoints(channel, frame, conditions_);
    levels.output = std::int16_t(std::lround(findInTable(table, level)));
  } else {
    levels.input = toShort(level);
  }
  matchFixpointPositions(frame);
}
