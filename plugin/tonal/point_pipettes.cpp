/*
 * Turns the colour under a pipette into changes of a frame's tone blocks. The measured colour
 * first becomes four levels, inverted if the frame is. A black or white click drops all fixpoints
 * and then moves one end of the input range and its output target. A neutral click leaves the
 * ranges alone and adds a fixpoint, worked out from the curves as they are without fixpoints. Only
 * the blocks that editedChannels names are changed by black and white clicks.
 */
#include "tonal/point_pipettes.h"

#include <algorithm>
#include <span>

#include "tonal/curve_block.h"
#include "tonal/curve_fixpoints.h"
#include "tonal/lookup_table.h"

namespace {

constexpr int lightestUsualBlack = 102, darkestUsualWhite = 153;

/// They stand for master, red, green and blue.
using Levels = std::array<int, 4>;

Levels measuredLevels(const FrameSettings& frame, const PipetteMeasurement& measurement) {
  Levels levels{};
  for (std::size_t color = 0; color < 3; ++color)
    levels[color + 1] = frame.invert ? 255 - measurement.color[color] : measurement.color[color];
  // The master gets the rounded mean of the levels after inversion: 20, 30 and 40 give 91 / 3 =
  // 30.
  levels[0] = (levels[1] + levels[2] + levels[3] + 1) / 3;
  return levels;
}

std::int16_t levelOfPercent(int percent) {
  // The division cuts the fraction: 2 percent is 5, and 80 percent is 204.
  return toShort(std::clamp(percent, 0, 100) * 255 / 100);
}

void setBlackPoint(FrameSettings& frame, Levels levels, bool keepsColorCast, int targetPercent) {
  // Each shadow stays at least leastInputRange below its own highlight. The outer max wins if that
  // would lead below 0.
  for (int channel = 0; channel < 4; ++channel)
    levels[channel] =
        std::max(0, std::min(levels[channel], frame.toneBlocks[channel].highlight - leastInputRange));
  // This comes after the limiting, so the lowest of the three fits below all three highlights. The
  // master's level isn't touched, and a grey frame therefore ignores the flag.
  if (keepsColorCast) levels[1] = levels[2] = levels[3] = std::min({levels[1], levels[2], levels[3]});
  for (const int channel : editedChannels(frame)) {
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.shadow = toShort(levels[channel]);
    setShadowTarget(block, targetPercent);
  }
}

void setWhitePoint(FrameSettings& frame, Levels levels, bool keepsColorCast, int targetPercent) {
  for (int channel = 0; channel < 4; ++channel)
    levels[channel] =
        std::min(255, std::max(levels[channel], frame.toneBlocks[channel].shadow + leastInputRange));
  // The mirror of the black point: the highest limited level lies far enough above all three
  // shadows.
  if (keepsColorCast) levels[1] = levels[2] = levels[3] = std::max({levels[1], levels[2], levels[3]});
  for (const int channel : editedChannels(frame)) {
    ChannelCurveBlock& block = frame.toneBlocks[channel];
    block.highlight = toShort(levels[channel]);
    setHighlightTarget(block, targetPercent);
  }
}

bool addNeutralPoint(FrameSettings& frame, const Levels& levels, DoublePoint position,
                     const PipetteTargets& targets, const ToneConditions& conditions) {
  const auto channels = editedChannels(frame);
  std::array<std::vector<std::uint8_t>, 4> curves;
  int sum = 0;
  for (const int channel : channels) {
    // Earlier fixpoints are left out, so the grey doesn't depend on neutral points set before.
    curves[channel] = buildGradationTableNoFixpoints(channel, frame, conditions);
    sum += curves[channel][levels[channel]];
  }
  // Without a target, the grey is the mean of what the edited channels give now, its fraction cut
  // off.
  const int grey = targets.grey ? levelOfPercent(100 - *targets.grey) : sum / int(channels.size());

  // The other channels get a point that bends nothing.
  ToneFixpoint fixpoint{.position = position};
  fixpoint.inputLevels.fill(levels[0] / 255.0);
  fixpoint.outputLevels = fixpoint.inputLevels;
  for (const int channel : channels) {
    fixpoint.inputLevels[channel] = levels[channel] / 255.0;
    // The target is kept as a level in front of the channel's curve: the position where that curve
    // yields `grey`. So fixpoint and curve together lead from the measured level to the grey.
    fixpoint.outputLevels[channel] = findInTable(curves[channel], grey) / 255.0;
  }
  CblCurveFixpointSet fixpoints = loadCurveFixpoints(frame);
  // `fixpoints` is a working set; a refusal returns before anything is written to the frame.
  if (!fixpoints.addFixpoint(fixpoint)) return false;
  storeCurveFixpoints(fixpoints, frame);
  return true;
}

}  // namespace

bool isImplausiblePoint(const FrameSettings& frame, const PipetteMeasurement& measurement) {
  const int mean = measuredLevels(frame, measurement)[0];
  return (measurement.pipette == PointPipette::black && mean > lightestUsualBlack) ||
         (measurement.pipette == PointPipette::white && mean < darkestUsualWhite);
}

bool applyPipetteMeasurement(FrameSettings& frame, const PipetteMeasurement& measurement,
                             const PipetteTargets& targets, const ToneConditions& conditions) {
  const Levels levels = measuredLevels(frame, measurement);
  if (measurement.pipette == PointPipette::neutral)
    return addNeutralPoint(frame, levels, measurement.position, targets, conditions);

  // Neutral points go first, because their targets were looked up in curves that the new end point
  // reshapes.
  storeCurveFixpoints({}, frame);
  if (measurement.pipette == PointPipette::black)
    setBlackPoint(frame, levels, measurement.keepsColorCast, targets.black);
  else
    setWhitePoint(frame, levels, measurement.keepsColorCast, targets.white);
  return true;
}

std::span<const int> editedChannels(const FrameSettings& frame) {
  // Static, since the returned span points into it.
  static constexpr std::array channels{0, 1, 2, 3};
  return frame.colorMode == FrameColorMode::color ? std::span<const int>(channels).subspan(1)
                                                  : std::span<const int>(channels).first(1);
}

void setShadowTarget(ChannelCurveBlock& block, int percent) {
  block.outputMin = levelOfPercent(percent);
  // With the compression range opened to its end, it encloses whatever output limit was just set.
  block.compressionMin = 0;
}

void setHighlightTarget(ChannelCurveBlock& block, int percent) {
  block.outputMax = toShort(255 - levelOfPercent(percent));
  block.compressionMax = 255;
}
