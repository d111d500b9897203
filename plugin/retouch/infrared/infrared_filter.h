#pragma once

#include "retouch/defect_fill.h"
#include "retouch/defect_layers.h"
#include "retouch/infrared/attenuation.h"

/// Closes defects of up to 160 pixels across. Anything larger is no dust.
inline FillRule infraredFillRule(const InfraredScan& scan) {
  return {.radius = 2, .innerPasses = 40, .blendLimit = 80, .isDirtWhite = scan.isInverted};
}

/// One layer's infrared removal up to the filling. Dyes let infrared through and dust doesn't, so whatever is
/// dark in the infrared doesn't belong to the picture.
class InfraredFilter {
 public:
  /// All three must outlive this object.
  InfraredFilter(const DefectLayer& layer, const InfraredScan& scan, const InfraredStatistics& statistics);

  /// No row that is farther away has any part in a result.
  int reach() const;

  /// Mends what is covered in part, in line-planar rows, and tells what is left to fill. `origin` is the
  /// rows' place in the picture. Throws `WorkCancelled`.
  template <class Sample>
  DefectMap filterBand(ImageView<Sample> visible, InfraredPlane<Sample> infrared, Point origin,
                       const Progress& progress) const;

 private:
  const DefectLayer& layer_;
  const InfraredScan& scan_;
  const InfraredStatistics& statistics_;
  DefectEngineTuning tuning_;
  AttenuationCorrection attenuation_;
};
