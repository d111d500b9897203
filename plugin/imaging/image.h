#pragma once

#include <cstddef>
#include <vector>

#include "imaging/image_view.h"
#include "imaging/pixel_memory.h"

/// Rows of samples in memory that belong to this object; zero at first. Its user knows their layout.
template <class Sample>
class Image {
 public:
  Image() = default;
  Image(int rows, int width, int channels)
      : rows_(rows),
        width_(width),
        channels_(channels),
        samples_(zeroedSamples<Sample>(std::size_t(rows) * std::size_t(width) * std::size_t(channels))) {}

  bool isEmpty() const { return samples_.empty(); }
  int rows() const { return rows_; }
  int width() const { return width_; }
  int channels() const { return channels_; }

  ImageView<Sample> view() { return {samples_.data(), rows_, width_, channels_}; }
  ImageView<const Sample> view() const { return {samples_.data(), rows_, width_, channels_}; }

  bool operator==(const Image&) const = default;

 private:
  int rows_ = 0, width_ = 0, channels_ = 1;
  std::vector<Sample> samples_;
};
