#pragma once

#include <vector>

#include "qtdialogs/profiling/gamut/gamut.h"
#include "qtdialogs/profiling/gamut/mapping_weights.h"

/// Turns colours about the centre so that the pure colours of the source come nearer to those of the
/// destination, while white and black hold their surroundings. Without cusps on both sides it turns nothing.
class CuspAlignment {
 public:
  CuspAlignment(const CblGamut& source, const CblGamut& destination);

  Vector3 alignToCusps(const Vector3& color, const GamutMappingWeights& weights) const;

 private:
  struct Anchor {
    Vector3 place;  ///< on a sphere about the centre
    AffineMotion turn;
    double way;
    bool isNeutral;
  };
  std::vector<Anchor> anchors_;
};
