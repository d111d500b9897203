/*
 * Drags points of a tone curve and resets curves. Callers give positions as the sliders show them,
 * and these are turned back into stored levels before they are written. A drag first moves the
 * input and stretches the points up to the next active neighbours, then sets the output, and at
 * last puts the inactive points on a spline through the active ones. Each step builds on the
 * levels that the one before has stored.
 */
#include "tonal/curve_editing.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "platform/geometry.h"
#include "tonal/spline.h"

namespace {

// The levels that a dragged point keeps from the neighbour below and above it.
constexpr int gapBelow = 6, gapAbove = 4;

int inputOf(const ChannelCurveBlock& block, int index) {
  return adjustedCurvePoint(index, block).input;
}

// The output of 0 is only a filler, since the stored input doesn't depend on it.
void setInput(ChannelCurveBlock& block, int index, int input) {
  block.inputLevels[index] = toShort(std::clamp(unadjustCurvePoint(index, {input, 0}, block).input, 0, 255));
}

// There is no check for the ends, so an active point must lie in that direction.
int nextActivePoint(const ActivePoints& active, int index, int direction) {
  do index += direction;
  while (!isPointActive(active, index));
  return index;
}

/// The points between the dragged one and `anchor` keep their share of the way, and their order.
void stretchPoints(ChannelCurveBlock& block, const ChannelCurveBlock& atPress, int dragged, int anchor) {
  // If the dragged point goes from 128 to 64 above an anchor at 0, the ratio is 0.5 and a point at
  // 64 goes to 32. Equal inputs have no share to keep, so the ratio is then 1.
  const int span = atPress.inputLevels[dragged] - atPress.inputLevels[anchor];
  const double ratio = span != 0 ? double(block.inputLevels[dragged] - block.inputLevels[anchor]) / span : 1;
  const int last = std::max(dragged, anchor);
  for (int index = std::min(dragged, anchor) + 1; index < last; ++index) {
    const int offset = atPress.inputLevels[index] - atPress.inputLevels[anchor];
    block.inputLevels[index] = toShort(int(offset * ratio + atPress.inputLevels[anchor] + 0.5));
    const int lowest = inputOf(block, index - 1) + (anchor < dragged ? gapBelow : gapAbove);
    const int highest = inputOf(block, last) - (last - index) * gapAbove;
    setInput(block, index, std::min(std::max(inputOf(block, index), lowest), highest));
  }
}

void moveInput(ChannelCurveBlock& block, int index, int input, const ActivePoints& active) {
  // The stretching needs the distances from before the move.
  const ChannelCurveBlock atPress = block;
  const int below = nextActivePoint(active, index, -1), above = nextActivePoint(active, index, 1);
  // Leaves room for the inactive points between: point 3 stays at least 18 above an active point
  // 0.
  const int lowest = inputOf(block, below) + (index - below) * gapBelow;
  const int highest = inputOf(block, above) - (above - index) * gapAbove;
  setInput(block, index, std::min(std::max(input, lowest), highest));
  stretchPoints(block, atPress, index, below);
  stretchPoints(block, atPress, index, above);
}

}  // namespace

void setCurvePointOutput(ChannelCurveBlock& block, int index, int output) {
  const CurvePoint now = adjustedCurvePoint(index, block);
  output = std::clamp(output, 0, 255);
  // Keeps the stored level, which may lie outside what can be shown.
  if (output == now.output) return;
  // The way back and forth cuts off fractions twice, so a neighbour of the computed level may fit better.
  const int computed = unadjustCurvePoint(index, {now.input, output}, block).output;
  const auto error = [&](int stored) {
    const int shown = adjustCurvePoint(index, {block.inputLevels[index], stored}, block).output;
    // Doubling leaves room for a tie-break: if 101 is wanted and 100 is shown now, 102 scores 2
    // and 100 scores 3, so the point does move.
    return 2 * std::abs(shown - output) + (shown == now.output ? 1 : 0);
  };
  block.outputLevels[index] = toShort(std::ranges::min({computed, computed + 1, computed - 1}, {}, error));
}

void recomputeInactiveCurvePoints(ChannelCurveBlock& block, const ActivePoints& active) {
  std::vector<int> inputs, outputs;
  for (int index = 0; index < curvePointCount; ++index) {
    if (!isPointActive(active, index)) continue;
    inputs.push_back(inputOf(block, index));
    outputs.push_back(adjustedCurvePoint(index, block).output);
  }
  std::array<std::uint8_t, 256> curve{};
  sampleSplineTo8BitTable(inputs, outputs, curve);
  for (int index = 0; index < curvePointCount; ++index) {
    if (isPointActive(active, index)) continue;
    // The mid-tone shift can bring an input below 0, such as a stored 5 moved left by 10, and the
    // table has no entry there.
    setCurvePointOutput(block, index, curve[std::clamp(inputOf(block, index), 0, 255)]);
  }
}

ChannelCurveBlock dragCurvePoint(ChannelCurveBlock block, int index, CurvePoint wanted,
                                 const ActivePoints& active) {
  // The input comes first: what the contrast does to the output depends on it.
  if (isInnerPoint(index) && wanted.input != inputOf(block, index))
    moveInput(block, index, wanted.input, active);
  // Needed even if only the input was dragged, because the new input changes the contrast weight
  // and so the shown output.
  setCurvePointOutput(block, index, wanted.output);
  recomputeInactiveCurvePoints(block, active);
  return block;
}

// Bit 0 selects the master and bits 1 to 3 the colours, so 6 resets red and green. Shadow,
// highlight, gamma and mid-tone mode stay.
void resetCurves(FrameSettings& frame, std::uint8_t selection) {
  for (std::size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
    if (!(selection >> channel & 1)) continue;
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.inputLevels = block.outputLevels = {0, 32, 64, 128, 192, 224, 255};
    block.contrast = block.brightness = block.midtones = block.highlights = block.shadows = 0;
    frame.toneAdjust[channel] = {};
  }
}
