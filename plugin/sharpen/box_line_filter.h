#pragma once

#include <span>
#include <vector>

#include "imaging/image_view.h"
#include "platform/progress.h"

/// Convolves pictures with a square kernel, as descreening does.
class CblBoxLineFilter {
 public:
  /// `matrix` holds `size` rows of `size` weights, `size` odd.
  CblBoxLineFilter(std::span<const double> matrix, int size);

  /// Filters in place; beyond its edges the picture goes on with its outermost pixels. False when cancelled:
  /// the rows below stay unfiltered.
  template <class Sample>
  bool filter(ImageView<Sample> image, SampleLayout layout, Progress& progress) const;

 private:
  int radius_;
  std::vector<float> kernel_;
};
