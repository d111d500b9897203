#pragma once

#include "qtdialogs/profiling/gamut/gamut.h"
#include "qtdialogs/profiling/interpolator/data_interpolator.h"

/// The first step of a gamut mapping: it lays the greys of the source onto those of the destination, and
/// fits their lightness into the destination's range with soft knees at both ends.
class AxisMapping {
 public:
  AxisMapping(const CblGamut& source, const CblGamut& destination);

  Vector3 operator()(const Vector3& color) const;

  /// The greys of the destination. Their lower end is where they leave the gamut, which need not be its
  /// black.
  Vector3 targetGrey(double lightness) const;
  const Vector3& targetBottom() const { return targetBottom_; }
  /// Tells where the greys of the source lie after this step.
  Vector3 mappedGrey(double lightness) const;

 private:
  Vector3 targetTop_, targetBottom_;
  AffineMotion motion_;
  Vector3 movedTop_, movedBottom_;
  CblDataInterpolator<1> lightnessMap_;
};
