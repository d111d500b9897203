#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "imaging/image_view.h"

template <class Sample>
struct TestPicture {
  TestPicture(int width, int height, int channels)
      : samples(std::size_t(width) * height * channels), view(samples.data(), height, width, channels) {}
  TestPicture(const TestPicture& other) : samples(other.samples), view(other.view) {
    view.data = samples.data();
  }

  std::vector<Sample> samples;
  ImageView<Sample> view;
};

/// A line-planar picture with soft slopes, edges and noise.
template <class Sample>
TestPicture<Sample> livelyPicture(int width, int height, int channels) {
  TestPicture<Sample> picture(width, height, channels);
  std::mt19937 random(7);
  const double full = std::numeric_limits<Sample>::max();
  for (int y = 0; y < height; ++y) {
    for (int channel = 0; channel < channels; ++channel) {
      for (int x = 0; x < width; ++x) {
        const double wave = 0.5 + 0.45 * std::sin(x * 0.05 + y * 0.11 + channel);
        const double level = (x / 37 + y / 23) % 3 == 0 ? wave / 4 : wave;
        picture.view.plane(y, channel)[x] =
            Sample(full * std::min(1.0, level + double(random() % 100) / 2000));
      }
    }
  }
  return picture;
}

/// Cuts a picture into bands for `filter(band, finished, last)`, which returns the number of finished rows.
/// With single rows an empty band marks the end.
template <class Sample, class Filter>
TestPicture<Sample> filterInBands(const TestPicture<Sample>& picture, int bandRows, Filter filter) {
  const ImageView<Sample>& view = picture.view;
  TestPicture<Sample> result(view.width, view.rows, view.channels);
  int done = 0;
  const auto push = [&](ImageView<const Sample> band, bool last) {
    done += filter(band, result.view.band(done, view.rows - done), last);
  };
  for (int y = 0; y < view.rows; y += bandRows) {
    const int rows = std::min(bandRows, view.rows - y);
    push(view.band(y, rows), bandRows > 1 && y + rows == view.rows);
  }
  if (bandRows == 1) push({}, true);
  EXPECT_EQ(done, view.rows);
  return result;
}
