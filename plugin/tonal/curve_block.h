#pragma once

#include <array>
#include <cstdint>

#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"

// A tone curve runs through seven points. The frame stores them as the user placed them; the sliders for
// contrast, brightness and mid-tones move them on the way to the tone table.

/// How far the sliders go either way; highlights and shadows as far as the contrast.
inline constexpr int mostContrast = 50, mostBrightness = 100, mostMidtones = 20;
/// The least distance from shadow to highlight, and between the ends of an output range.
inline constexpr int leastInputRange = 20, leastOutputRange = 10;

struct CurvePoint {
  int input = 0, output = 0;
  bool operator==(const CurvePoint&) const = default;
};

/// Tells where the sliders of `block` move its point `index` when it lies at `stored`; the output is 0 to
/// 255.
CurvePoint adjustCurvePoint(int index, CurvePoint stored, const ChannelCurveBlock& block);
/// The point of `block` as it takes part in the curve.
CurvePoint adjustedCurvePoint(int index, const ChannelCurveBlock& block);
/// The point to store so that the sliders move it to `effective`; its output may lie outside 0 to 255.
CurvePoint unadjustCurvePoint(int index, CurvePoint effective, const ChannelCurveBlock& block);
/// Keeps the inner points at least 6 levels apart after a change of the mid-tone slider.
void respaceCurvePointInputs(ChannelCurveBlock& block);

/// What the curve dialogs edit: one block that stands for all selected channels of the current frame.
struct CurveEdit {
  static constexpr std::uint8_t master = 1, red = 2, green = 4, blue = 8, allColors = red | green | blue;

  ChannelCurveBlock workingCurveBlock;
  ChannelCurveBlock referenceCurveBlock;  ///< copy of the working block from just before the edit
  std::uint8_t channelSelectionMask = master;

  /// Takes the frame's master block or, in a colour frame, the average of the selected channels.
  void loadWorkingCurveBlock(const FrameSettings& frame);
  /// Gives every selected channel the change from the reference to the working block.
  void applyCurveEditToChannels(FrameSettings& frame) const;
};

/// Turns the curve presets of earlier versions into present ones; false when the store can't be written.
/// Records that are too short stay.
bool convertOldCurvePresets(TaggedRecordFile& store);
