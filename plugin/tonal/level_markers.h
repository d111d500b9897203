#pragma once

#include <cstdint>

#include "tonal/curve_block.h"

// What the markers around a histogram do to a tone block.

enum class LevelMarker { shadow, midtones, highlight, outputMin, outputMax, compressionMin, compressionMax };

/// The mid-tone marker lies between 10 above the shadow and 10 below the highlight.
int midtonesToMarkerLevel(const ChannelCurveBlock& block);
/// The block's own mid-tones when the marker has no room.
int markerLevelToMidtones(int level, const ChannelCurveBlock& block);

int markerLevel(const ChannelCurveBlock& block, LevelMarker marker);
/// Comes as near to `level` as the other markers allow. The compression range keeps enclosing the output
/// range: a marker takes its partner along, and brings it back as far as where it stood `atPress`.
void moveLevelMarker(ChannelCurveBlock& block, LevelMarker marker, int level,
                     const ChannelCurveBlock& atPress);

/// Gives the selected channels `working` with full ranges, and without mid-tones and fixpoints.
void resetHistogramLevels(FrameSettings& frame, std::uint8_t selection, ChannelCurveBlock working);
