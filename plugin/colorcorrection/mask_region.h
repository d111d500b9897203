#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/geometry/region.h"

/// A region as corrections see it: its weights rise from the edge inwards. It never changes, and any number
/// of threads may use it.
class MaskRegion {
 public:
  /// `feather` is the number of pixels from the edge to the full weight; 0 makes a hard edge.
  explicit MaskRegion(const Region& region, int feather = 0);

  /// An empty rectangle when the mask has no pixels.
  const Rect& bounds() const { return bounds_; }

  /// Weights from 0 (outside) to 255 for the pixels of one row, from `first` to the right.
  void weightsFrom(Point first, std::span<std::uint8_t> weights) const;

 private:
  Rect bounds_;
  std::vector<Rect> rowRuns_;         // pixels without a gap along their row, from top to bottom
  std::vector<Rect> columnRuns_;      // and along their column
  std::vector<std::uint8_t> levels_;  // weights by the steps to the nearest pixel outside
};

/// The feather for a frame of this width. `softness` is the preference, `previewScale` the preview's own
/// scale.
int maskFeather(int frameWidth, double softness, double previewScale);
