/*
 * Moves the seven points of a tone curve as the sliders ask and back again, and carries an edit of
 * one averaged block over to several channels. The sliders become a contrast and two shifts per
 * point in one place, so the way there and the way back agree. In a colour frame the working block
 * is loaded, copied to the reference, changed and then applied; only the difference reaches the
 * channels, which thus keep what sets them apart. Old presets are rewritten as new records.
 */
#include "tonal/curve_block.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "settings/frames/frame_check.h"
#include "settings/frames/frame_versions.h"

namespace {

constexpr int points = 7;

using PointTable = std::array<int, points>;

/// How far the mid-tone slider moves the seven points down at 20 and up at -20.
constexpr PointTable normalDown = {0, 15, 24, 31, 29, 17, 0};
constexpr PointTable normalUp = {0, 11, 23, 33, 23, 14, 0};
constexpr PointTable logarithmicDown = {0, 20, 36, 55, 34, 21, 0};
constexpr PointTable logarithmicUp = {0, 29, 47, 41, 25, 14, 0};
/// The logarithmic shape also moves them to the left, at 20 and at -20.
constexpr PointTable leftWhenDown = {0, 0, 0, 15, 9, 7, 0};
constexpr PointTable leftWhenUp = {0, 10, 8, 4, 0, 0, 0};

struct Adjustment {
  int contrast = 0;  // percent
  int inputShift = 0, outputShift = 0;
};

// The two end points get no adjustment of their own, so of the sliders only the brightness moves
// them.
Adjustment adjustmentOf(int index, const ChannelCurveBlock& block) {
  if (index == 0 || index == points - 1) return {};
  const auto i = std::size_t(index);
  Adjustment result;
  // The contrast acts most in the middle: the weight is 1.5 at input 128, 0.5 at 32 or 224, and
  // still above 0 at either end. Contrast 20 at input 64 gives 20 * 0.83, cut to 16 percent. The
  // weight comes from the input stored in the block, not from the adjusted one.
  const double weight = 1.5 - std::abs(block.inputLevels[i] - 128) / 96.0;
  result.contrast = int(block.contrast * weight);
  if (index <= 2) result.contrast += int(block.shadows * weight);
  if (index >= 4) result.contrast += int(block.highlights * weight);

  const bool down = block.midtones >= 0;
  const bool logarithmic = block.midtoneMode == 1;
  const PointTable& outputs =
      logarithmic ? (down ? logarithmicDown : logarithmicUp) : (down ? normalDown : normalUp);
  // The tables hold the shift for a full slider, and whole numbers cut the fraction: mid-tones 10
  // lower point 1 by 15 * 10 / 20 = 7. The input shift takes the absolute slider value because it
  // goes left either way.
  result.outputShift = -(outputs[i] * block.midtones / 20);
  if (logarithmic)
    result.inputShift = -((down ? leftWhenDown : leftWhenUp)[i] * std::abs(block.midtones) / 20);
  return result;
}

/// The levels and sliders of a block that an edit of several channels shares.
constexpr std::array sharedValues = {
    &ChannelCurveBlock::shadow,         &ChannelCurveBlock::highlight,     &ChannelCurveBlock::outputMin,
    &ChannelCurveBlock::outputMax,      &ChannelCurveBlock::contrast,      &ChannelCurveBlock::brightness,
    &ChannelCurveBlock::midtones,       &ChannelCurveBlock::highlights,    &ChannelCurveBlock::shadows,
    &ChannelCurveBlock::compressionMin, &ChannelCurveBlock::compressionMax};

// The two ends of a range as members, so that one function can limit each pair of levels.
struct LevelRange {
  std::int16_t ChannelCurveBlock::*low;
  std::int16_t ChannelCurveBlock::*high;
};
constexpr LevelRange inputLevels{&ChannelCurveBlock::shadow, &ChannelCurveBlock::highlight};
constexpr LevelRange outputLevels{&ChannelCurveBlock::outputMin, &ChannelCurveBlock::outputMax};
constexpr LevelRange compressionRange{&ChannelCurveBlock::compressionMin, &ChannelCurveBlock::compressionMax};

/// The end of a range that was moved keeps its distance from the opposite end of this and of the other range.
void limitRange(ChannelCurveBlock& block, const ChannelCurveBlock& now, const ChannelCurveBlock& before,
                LevelRange range, LevelRange other, int distance) {
  // Only an end that the edit moved gives way. With a highlight of 50 and a distance of 20, a
  // shadow moved to 40 goes back to 30. When both ends moved, the high one is measured against the
  // low one already limited.
  std::int16_t &low = block.*range.low, &high = block.*range.high;
  if (now.*range.low != before.*range.low)
    low = toShort(std::min<int>(low, std::min(high, block.*other.high) - distance));
  if (now.*range.high != before.*range.high)
    high = toShort(std::max<int>(high, std::max(low, block.*other.low) + distance));
  low = std::clamp<std::int16_t>(low, 0, 255);
  high = std::clamp<std::int16_t>(high, 0, 255);
}

void limitSliders(ChannelCurveBlock& block) {
  const auto limit = [](std::int16_t& value, int largest) {
    value = std::int16_t(std::clamp<int>(value, -largest, largest));
  };
  limit(block.contrast, mostContrast);
  limit(block.brightness, mostBrightness);
  limit(block.midtones, mostMidtones);
  limit(block.highlights, mostContrast);
  limit(block.shadows, mostContrast);
}

// The difference of the working blocks is added to the channel's own values, and only then are
// they limited. The mid-tone mode isn't part of it; each channel keeps its own.
void addChange(ChannelCurveBlock& block, const ChannelCurveBlock& now, const ChannelCurveBlock& before) {
  for (std::size_t i = 0; i < points; ++i) {
    block.inputLevels[i] = toShort(block.inputLevels[i] + now.inputLevels[i] - before.inputLevels[i]);
    block.outputLevels[i] = toShort(block.outputLevels[i] + now.outputLevels[i] - before.outputLevels[i]);
  }
  // A shift that suits the averaged points may bring a channel's own inputs too close together or
  // out of order.
  repairCurveInputs(block);
  for (auto value : sharedValues) block.*value = toShort(block.*value + now.*value - before.*value);
  block.gamma += now.gamma - before.gamma;
  limitRange(block, now, before, inputLevels, inputLevels, leastInputRange);
  // Output and compression ranges limit each other, so both must have their new values before
  // either is checked.
  limitRange(block, now, before, outputLevels, compressionRange, leastOutputRange);
  limitRange(block, now, before, compressionRange, outputLevels, leastOutputRange);
  limitSliders(block);
}

}  // namespace

CurvePoint adjustCurvePoint(int index, CurvePoint stored, const ChannelCurveBlock& block) {
  const Adjustment change = adjustmentOf(index, block);
  // Contrast turns the curve around 128, which it leaves in place: at 16 percent a stored 64
  // becomes 1.16 * -64 + 128, cut to 53.
  const double output =
      (1 + change.contrast / 100.0) * (stored.output - 128) + block.brightness + 128 + change.outputShift;
  return {stored.input + change.inputShift, int(std::clamp(output, 0.0, 255.0))};
}

CurvePoint adjustedCurvePoint(int index, const ChannelCurveBlock& block) {
  const auto i = std::size_t(index);
  return adjustCurvePoint(index, {block.inputLevels[i], block.outputLevels[i]}, block);
}

CurvePoint unadjustCurvePoint(int index, CurvePoint effective, const ChannelCurveBlock& block) {
  // The contrast weight still depends on the input in the block, not on `effective`. Whoever
  // changes both must store the new input before asking for the output.
  const Adjustment change = adjustmentOf(index, block);
  const int input = effective.input - change.inputShift;
  // Full negative contrast moves every output to the same level; the stored one is as good as any.
  if (change.contrast == -100) return {input, block.outputLevels[index]};
  const double output =
      (effective.output - block.brightness - change.outputShift - 128) / (1 + change.contrast / 100.0) + 128;
  // The cut fraction means that the way there and back may miss an output by one level; inputs
  // come back exactly.
  return {input, int(std::clamp(output, -32768.0, 32767.0))};
}

void respaceCurvePointInputs(ChannelCurveBlock& block) {
  // Distances are measured between inputs as the sliders show them, then stored without the shift.
  // Going upwards, each point is pushed off the one before: 0, 2, 4 become 0, 6, 12.
  int previous = adjustedCurvePoint(0, block).input;
  for (int i = 1; i < points - 1; ++i) {
    const CurvePoint point = adjustedCurvePoint(i, block);
    previous = std::max(point.input, previous + 6);
    block.inputLevels[i] = toShort(unadjustCurvePoint(i, {previous, point.output}, block).input);
  }
}

void CurveEdit::loadWorkingCurveBlock(const FrameSettings& frame) {
  if (frame.colorMode != FrameColorMode::color) {
    workingCurveBlock = frame.toneBlocks[0];
    return;
  }
  std::vector<const ChannelCurveBlock*> selected;
  for (std::size_t channel = 1; channel <= 3; ++channel)
    if (channelSelectionMask >> channel & 1) selected.push_back(&frame.toneBlocks[channel]);
  // With no colour selected the working block stays as it was; the master bit doesn't count in a
  // colour frame.
  if (selected.empty()) return;

  const auto average = [&](auto valueOf) {
    int sum = 0;
    for (const ChannelCurveBlock* block : selected) sum += valueOf(*block);
    return std::int16_t(sum / int(selected.size()));
  };
  for (std::size_t i = 0; i < points; ++i) {
    workingCurveBlock.inputLevels[i] =
        average([i](const ChannelCurveBlock& block) { return block.inputLevels[i]; });
    workingCurveBlock.outputLevels[i] =
        average([i](const ChannelCurveBlock& block) { return block.outputLevels[i]; });
  }
  for (auto value : sharedValues)
    workingCurveBlock.*value = average([value](const ChannelCurveBlock& block) { return block.*value; });
  double gammaSum = 0;
  for (const ChannelCurveBlock* block : selected) gammaSum += block->gamma;
  workingCurveBlock.gamma = gammaSum / double(selected.size());
  const auto logarithmic =
      std::ranges::count_if(selected, [](const ChannelCurveBlock* block) { return block->midtoneMode != 0; });
  // A tie goes to the logarithmic mode: one of two channels is enough, one of three isn't.
  workingCurveBlock.midtoneMode = 2 * std::size_t(logarithmic) >= selected.size() ? 1 : 0;
}

// Each call adds the whole difference again, so a second call needs a fresh reference or channels
// put back to their state before the edit.
void CurveEdit::applyCurveEditToChannels(FrameSettings& frame) const {
  if (frame.colorMode != FrameColorMode::color) {
    frame.toneBlocks[0] = workingCurveBlock;
    return;
  }
  for (std::size_t channel = 1; channel <= 3; ++channel)
    if (channelSelectionMask >> channel & 1)
      addChange(frame.toneBlocks[channel], workingCurveBlock, referenceCurveBlock);
}

bool convertOldCurvePresets(TaggedRecordFile& store) {
  constexpr RecordType oldType = "GRAD", type = "Grad";
  TaggedRecordFile::Changes changes(store);
  for (const std::int32_t id : store.recordIds(oldType)) {
    const auto old = store.readRecord(oldType, id);
    // The four blocks start `oldCurveBlockSize` apart, but of the last one only the length of a
    // present block has to be there.
    if (!old || old->size() < 3 * oldCurveBlockSize + sizeof(ChannelCurveBlock)) continue;
    std::array<ChannelCurveBlock, 4> blocks;
    for (std::size_t channel = 0; channel < blocks.size(); ++channel)
      blocks[channel] = upgradeCurveBlock(std::span(*old).subspan(channel * oldCurveBlockSize));
    const std::string name = store.getRecordName(oldType, id);
    // The preset gets a new number but keeps its name. The old record goes only after the new one
    // is written, so a failed write loses nothing.
    if (store.writeRecord(type, store.nextRecordId(type), blocks, name)) store.deleteRecord(oldType, id);
  }
  return changes.save();
}
