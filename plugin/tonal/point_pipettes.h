#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "settings/frame_settings.h"
#include "tonal/tone_tables.h"

// A click with a pipette makes a colour the black point, the white point or a neutral point of a frame.

/// Numbered as the main window's tools.
enum class PointPipette { black = 301, white = 302, neutral = 303 };

struct PipetteMeasurement {
  PointPipette pipette = PointPipette::white;
  std::array<std::uint8_t, 3> color{};  ///< of the uncorrected preview: red, green, blue
  DoublePoint position{};               ///< in the whole picture as the file has it, 0 to 1
  bool keepsColorCast = false;          ///< all channels get the same black or white point (Shift)
};

/// What the pipettes make of the colours under them.
struct PipetteTargets {
  int black = 2, white = 2;      ///< percent from black and from white
  std::optional<int> grey = {};  ///< percent from white; without it a neutral point keeps its lightness
};

/// Tells whether the user is asked first: for a light black point (text 103) or a dark white point (text
/// 102).
bool isImplausiblePoint(const FrameSettings& frame, const PipetteMeasurement& measurement);

/// It answers false, and the frame stays as it was, when a neutral point conflicts with the others or is the
/// fifth (text 145).
[[nodiscard]] bool applyPipetteMeasurement(FrameSettings& frame, const PipetteMeasurement& measurement,
                                           const PipetteTargets& targets,
                                           const ToneConditions& conditions = ToneConditions());

/// The tone blocks in use: 1 to 3 in a colour frame, else 0.
std::span<const int> editedChannels(const FrameSettings& frame);
/// What the black and the white point become: so many percent away from black and from white.
void setShadowTarget(ChannelCurveBlock& block, int percent);
void setHighlightTarget(ChannelCurveBlock& block, int percent);
