#pragma once

#include <algorithm>
#include <vector>

#include "imaging/image_view.h"

/// Rows of a picture as numbers, line-planar, for filters that look at the neighbours of a pixel and work on
/// `lanes` pixels at a time. To either side a plane goes on with its outermost pixel: by `edge` columns, and
/// on the right by what fills the last group of lanes.
class FloatRows {
 public:
  static constexpr int lanes = 32;

  FloatRows(int edge, int width, int channels, int rows)
      : edge_(edge),
        width_(width),
        values_(std::size_t(rows) * std::size_t(channels) * std::size_t(planeWidth(edge, width))),
        view_(values_.data(), rows, planeWidth(edge, width), channels) {}

  template <class Sample>
  void load(int row, const Sample* samples, const SamplePlaces& place) {
    for (int channel = 0; channel < view_.channels; ++channel) {
      const auto plane = view_.plane(row, channel);
      for (int x = 0; x < width_; ++x) plane[edge_ + x] = samples[place(x, channel)];
      const auto first = plane.begin() + edge_, end = first + width_;
      std::fill(plane.begin(), first, *first);
      std::fill(end, plane.end(), *(end - 1));
    }
  }

  /// The view has the columns beyond the picture; its own begin at column `edge`.
  const ImageView<float>& view() const { return view_; }

 private:
  static int planeWidth(int edge, int width) { return (width + 2 * edge + 2 * lanes - 1) / lanes * lanes; }

  int edge_, width_;
  std::vector<float> values_;
  ImageView<float> view_;
};
