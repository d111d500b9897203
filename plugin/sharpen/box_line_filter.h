#pragma once

#include <span>
#include <vector>

#include "imaging/image_view.h"

/// Convolves pictures with a square kernel, as descreening does.
class CblBoxLineFilter {
 public:
  /// `matrix` holds `size` rows of `size` weights, `size` odd. It is its own mirror image, across and down.
  CblBoxLineFilter(std::span<const double> matrix, int size);

  int radius() const { return radius_; }

  /// Rows are line-planar. `source` has `radius` more above and below those of `band`; to either side it goes
  /// on with its outermost pixels.
  template <class Sample>
  void filterBand(SourceView<Sample> source, ImageView<Sample> band) const;

 private:
  int radius_;
  /// It holds, for each distance across, the weights for each distance down. Those on the axes are halved.
  std::vector<float> quarter_;
};
