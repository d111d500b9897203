/*
 * Turns the positions of three cast sliders into offsets of tone curve points and back, and
 * converts positions to and from a hue with a saturation. Each point's output is its base plus an
 * offset stored beside it, and movePoint keeps the three values in step. The selected tone ranges
 * decide which points follow the sliders.
 */
#include "colorcorrection/global_correction.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "platform/geometry.h"

namespace {

constexpr int firstPoint = 1, lastPoint = 5, reach = CastSliders::reach;

/// A point that the user has dragged against the sliders may lie outside 0 to 255 already, and stays there.
void movePoint(FrameSettings& frame, int block, int point, int offset) {
  std::int16_t &output = frame.toneBlocks[block].outputLevels[point],
               &adjust = frame.toneAdjust[block][point], &base = frame.curveBaseOutputs[block][point];
  // Works the base out afresh from output and offset, so a new offset replaces the old one instead
  // of adding to it.
  base = toShort(output - adjust);
  output = toShort(std::clamp(base + offset, std::min<int>(base, 0), std::max<int>(base, 255)));
  // Stores what was left after clamping: base 250 with offset 20 gives output 255 and adjust 5, so
  // the base can be found again.
  adjust = toShort(output - base);
}

std::array<double, 3> channelsOf(const HslColor& color) {
  const RgbDouble rgb = hslToRgb(color);
  return {rgb.red, rgb.green, rgb.blue};
}

}  // namespace

std::uint8_t selectedToneRanges(const FrameSettings& frame) {
  // With no range selected, all ranges count as selected.
  const std::uint8_t ranges = frame.globalCorrectionSetting & allToneRanges;
  return ranges != 0 ? ranges : allToneRanges;
}

CastSliders slidersOfFrame(const FrameSettings& frame, int stepSize) {
  // The lowest selected range speaks for all of them.
  const int point = toneRanges[std::countr_zero(selectedToneRanges(frame))].point;
  CastSliders sliders{.stepSize = stepSize};
  for (int block = 1; block <= 3; ++block) {
    const int offset = frame.toneAdjust[block][point];
    while (sliders.stepSize > 0 && std::abs(offset) << sliders.stepSize > reach) --sliders.stepSize;
    // Holds the bare offset for now. A later block may still lower the step size, and all three
    // sliders must be scaled by the same one.
    sliders.positions[block - 1] = offset;
  }
  for (int& position : sliders.positions)
    position = std::clamp(position * (1 << sliders.stepSize), -reach, reach);
  return sliders;
}

void applyCastSliders(FrameSettings& frame, const CastSliders& sliders) {
  const std::uint8_t selected = selectedToneRanges(frame);
  for (int block = 1; block <= 3; ++block) {
    // The division cuts towards zero: position -7 at step size 1 gives -3.
    const int offset = sliders.positions[block - 1] / (1 << sliders.stepSize);
    for (int bit = 0; const ToneRange& range : toneRanges) {
      // `bit` has to advance for skipped ranges too, so it is counted up inside the test.
      if ((selected >> bit++ & 1) == 0) continue;
      movePoint(frame, block, range.point, offset);
      // The point halfway follows with half the offset; 0 means that the range has none.
      if (range.halfPoint != 0) movePoint(frame, block, range.halfPoint, offset / 2);
    }
  }
}

void resetGlobalCorrection(FrameSettings& frame) {
  for (int block = 0; block < std::ssize(frame.toneAdjust); ++block) {
    // An offset of 0 brings each output back to its base, here for block 0 as well.
    for (int point = firstPoint; point <= lastPoint; ++point) movePoint(frame, block, point, 0);
  }
  frame.globalCorrectionSetting = allToneRanges;
}

bool hasGlobalCorrection(const FrameSettings& frame) {
  return std::ranges::any_of(frame.toneAdjust, [](const auto& offsets) {
    return std::any_of(&offsets[firstPoint], &offsets[lastPoint + 1], [](int offset) { return offset != 0; });
  });
}

HslColor castOfPositions(const std::array<int, 3>& positions) {
  // Maps -reach to 0, the middle to 0.5 and reach to 1.
  const auto share = [&](int channel) { return (positions[channel] + reach) / (2.0 * reach); };
  return colorToHueSaturation({share(0), share(1), share(2)});
}

std::array<int, 3> positionsOfCast(double hue, double saturation) {
  constexpr double tiny = 1e-6;  // a whole number that comes out a hair too small stays whole
  std::array<int, 3> positions;
  std::ranges::transform(channelsOf({hue, std::min(saturation, 1.0), 0.5}), positions.begin(),
                         [](double share) { return int(share * 2 * reach + tiny) - reach; });
  return positions;
}

std::array<int, 3> stepTowardsHue(std::array<int, 3> positions, double hue) {
  // Rounds to the nearest sixth of the circle, where each channel is either 0 or 1. A hue of 0.3
  // becomes 2 / 6, green, so the second slider goes up by one and the others go down.
  const auto target = channelsOf({std::round(hue * 6) / 6, 1, 0.5});
  for (int i = 0; i < 3; ++i)
    positions[i] = std::clamp(positions[i] + (target[i] > 0.5 ? 1 : -1), -reach, reach);
  return positions;
}
