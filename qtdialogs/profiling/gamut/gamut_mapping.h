#pragma once

#include "qtdialogs/profiling/gamut/axis_mapping.h"
#include "qtdialogs/profiling/gamut/mapping_weights.h"
#include "qtdialogs/profiling/step_progress.h"

/// A smooth function in J, a, b that takes the colours of one gamut into another. After the greys have been
/// laid onto each other, a grid moves the surface onto the surface and leaves the greys where they are.
class CblGamutMapping {
 public:
  /// Throws `NoGamut`, and what `progress` throws.
  CblGamutMapping(const CblGamut& source, const CblGamut& destination, const GamutMappingParams& params,
                  const StepProgress& progress);

  Vector3 map(const Vector3& color) const { return colourMap_.interpolate(axis_(color)); }

 private:
  void boostSaturation(const CblGamut& source, const CblGamut& destination, double strength,
                       const StepProgress& progress);

  AxisMapping axis_;
  CblDataInterpolator<3> colourMap_;
};
