#pragma once

#include <array>
#include <cstdint>

#include "imaging/numbers/hue.h"
#include "settings/frame_settings.h"

// The global correction adds or removes a cast by moving the inner points of a frame's red, green and blue
// tone curves. The frame remembers how far, so that it stays on top of what is done to the curves elsewhere.

/// A range of tones; its place in the table is its bit in `FrameSettings::globalCorrectionSetting`.
struct ToneRange {
  int point;      ///< of the curve, which moves all the way
  int halfPoint;  ///< which moves half as far; 0 for none
};
/// Quarter, half and three-quarter tones.
inline constexpr std::array<ToneRange, 3> toneRanges{{{4, 5}, {3, 0}, {2, 1}}};
inline constexpr std::uint8_t allToneRanges = 7;

std::uint8_t selectedToneRanges(const FrameSettings& frame);

struct CastSliders {
  static constexpr int reach = 50;

  std::array<int, 3> positions{};  ///< towards red, green and blue, -50 to 50
  int stepSize = 0;                ///< 0 to 2: a position is a level, half or a quarter of one

  bool operator==(const CastSliders&) const = default;
};

/// The correction of the first selected range; with larger steps than `stepSize` where that can't reach it.
CastSliders slidersOfFrame(const FrameSettings& frame, int stepSize);
/// Applies them to all selected ranges.
void applyCastSliders(FrameSettings& frame, const CastSliders& sliders);
/// Takes it out of all ranges, and selects them.
void resetGlobalCorrection(FrameSettings& frame);
bool hasGlobalCorrection(const FrameSettings& frame);

// The positions as a point of the colour circle.

HslColor castOfPositions(const std::array<int, 3>& positions);
std::array<int, 3> positionsOfCast(double hue, double saturation);
/// One step of each slider towards the primary or secondary colour that is nearest to `hue`.
std::array<int, 3> stepTowardsHue(std::array<int, 3> positions, double hue);
