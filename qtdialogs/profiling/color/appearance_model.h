#pragma once

#include "qtdialogs/profiling/color/color_math.h"

/// Tells how a colour looks beside a white: lightness J from 0 to 100, and chroma and hue as a and b. Lines
/// of one hue are straighter here than in L*a*b*, so a blue that loses chroma doesn't turn purple.
///
/// It is CIECAM02 for an average surround at 50 cd/m², with 1 % of flare and with the lightness that
/// saturated colours gain (Helmholtz and Kohlrausch). Its curves go on beyond real colours, because the
/// corners of a table lie there.
class CblAppearanceModel {
 public:
  explicit CblAppearanceModel(const Vector3& whiteXyz);

  Vector3 toJab(const Vector3& xyz) const;
  Vector3 fromJab(const Vector3& jab) const;
  Vector3 labToJab(const Vector3& lab) const { return toJab(labToXyz(lab)); }

 private:
  Vector3 responsesTo(const Vector3& xyz) const;
  Vector3 stimulusOf(const Vector3& responses) const;
  double chromaInduction(double hueAngle) const;

  Vector3 flareXyz_;
  Vector3 adaptation_;     ///< the gain of each sharpened cone
  double luminanceLevel_;  ///< FL
  double induction_;       ///< Nbb and Ncb
  double lightnessPower_;  ///< c z
  double chromaFactor_;
  double whiteAchromatic_;  ///< Aw
};
