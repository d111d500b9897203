#pragma once

#include <array>
#include <cstdint>

#include "tonal/curve_block.h"

// What the user does to the seven points of a curve. Levels are those of the graph: after the sliders.

inline constexpr int curvePointCount = 7;

/// A point that is switched off lies on the curve through the others. The end points are always on.
using ActivePoints = std::array<std::uint8_t, curvePointCount>;
inline constexpr ActivePoints allPointsActive{1, 1, 1, 1, 1, 1, 1};

constexpr bool isInnerPoint(int index) {
  return index > 0 && index < curvePointCount - 1;
}
constexpr bool isPointActive(const ActivePoints& active, int index) {
  return !isInnerPoint(index) || active[index] != 0;
}

/// Strong contrast skips some levels; the point then takes the next one.
void setCurvePointOutput(ChannelCurveBlock& block, int index, int output);
void recomputeInactiveCurvePoints(ChannelCurveBlock& block, const ActivePoints& active);

/// The block of the press, with a point as near to `wanted` as its neighbours allow. Points that are switched
/// off give way like marks on a rubber band. End points only move up and down.
ChannelCurveBlock dragCurvePoint(ChannelCurveBlock atPress, int index, CurvePoint wanted,
                                 const ActivePoints& active);

/// Straightens the curves of the selected channels; their levels and fixpoints stay.
void resetCurves(FrameSettings& frame, std::uint8_t selection);
