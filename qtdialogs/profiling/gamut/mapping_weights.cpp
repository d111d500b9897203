/*
 * Blends the usual weights of a mapping with those for yellow, depending on how yellow and how
 * colourful a colour is.
 */
#include "qtdialogs/profiling/gamut/mapping_weights.h"

#include <algorithm>

#include "qtdialogs/profiling/color/color_math.h"
#include "qtdialogs/profiling/gamut/gamut.h"

GamutMappingWeights GamutMappingParams::weightsForHue(const Vector3& color) const {
  constexpr double redHue = sectorHues[0], yellowHue = sectorHues[1], greenHue = sectorHues[2];
  constexpr double fullChroma = 20;
  const double hue = hueAngleOf(color), neighbour = hue < yellowHue ? redHue : greenHue;
  // This is 1 at yellow and falls to 0 at red and at green; beyond them it would turn negative and
  // is cut off.
  const double nearness = std::max((hue - neighbour) / (yellowHue - neighbour), 0.0);
  // Near grey the hue means little, so a chroma of 5 gets only a quarter of the share.
  const double share = easeInAndOut(nearness) * std::min(chromaOf(color) / fullChroma, 1.0);
  const auto blend = [share](const auto& from, const auto& to) { return from + share * (to - from); };
  return {blend(usual.absolute, yellow.absolute),   blend(usual.smoothness, yellow.smoothness),
          blend(usual.radial, yellow.radial),       blend(usual.cuspAlignment, yellow.cuspAlignment),
          blend(usual.cuspReach, yellow.cuspReach), blend(usual.push, yellow.push)};
}
