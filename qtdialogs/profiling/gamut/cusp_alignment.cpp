/*
 * Pairs each cusp of the source with that of the destination as an anchor that holds a turn about
 * gamutCentre. A colour then gets a weighted mean of the turns of the anchors near its direction,
 * while its distance from the centre is kept.
 */
#include "qtdialogs/profiling/gamut/cusp_alignment.h"

#include <algorithm>

namespace {

Vector3 onAlignmentSphere(const Vector3& color) {
  return vec3StepToward(gamutCentre, color, 50);
}

}  // namespace

CuspAlignment::CuspAlignment(const CblGamut& source, const CblGamut& destination) {
  if (!source.getCusps() || !destination.getCusps()) return;
  const auto add = [this](const Vector3& sourceColor, const Vector3& destinationColor, bool isNeutral) {
    const Vector3 from = onAlignmentSphere(sourceColor), to = onAlignmentSphere(destinationColor);
    anchors_.push_back(
        {from, affineFromSegments(from, gamutCentre, to, gamutCentre), vec3Distance(from, to), isNeutral});
  };
  for (std::size_t i = 0; i < sectorHues.size(); ++i)
    add((*source.getCusps())[i], (*destination.getCusps())[i], false);
  add(source.top(), destination.top(), true);
  // Black is paired with itself: its turn is none, and it only holds back its surroundings.
  add(destination.bottom(), destination.bottom(), true);
}

Vector3 CuspAlignment::alignToCusps(const Vector3& color, const GamutMappingWeights& weights) const {
  constexpr double neutralReach = 10;
  const Vector3 place = onAlignmentSphere(color);
  Vector3 sum{};
  double total = 0;
  for (const Anchor& anchor : anchors_) {
    // The reach is at least as long as the anchor's own way.
    const double reach = std::max(anchor.way, anchor.isNeutral ? neutralReach : weights.cuspReach);
    const double squaredDistance = vec3DistanceSquared(place, anchor.place);
    if (squaredDistance >= reach * reach) continue;
    const double share = 1 - std::sqrt(squaredDistance) / reach;
    sum = sum + share * anchor.turn(color);
    total += share;
  }
  if (total <= 1e-9) return color;
  // Where the shares sum to less than 1 the move fades: a total of 0.3 gives 30 % of
  // cuspAlignment, so nothing jumps at the rim of a reach.
  const Vector3 turned = vec3Lerp(color, 1 / total * sum, std::min(total, 1.0) * weights.cuspAlignment);
  // Averaging turned colours pulls them inwards, so the distance is restored.
  return vec3StepToward(gamutCentre, turned, vec3Distance(color, gamutCentre));
}
