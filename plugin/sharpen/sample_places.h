#pragma once

#include <cstddef>

#include "imaging/image_view.h"

/// Finds the samples of pixels in a row of either layout.
struct SamplePlaces {
  std::size_t pixelStep, channelStep;

  template <class Sample>
  SamplePlaces(const ImageView<Sample>& image, SampleLayout layout)
      : pixelStep(layout == SampleLayout::linePlanar ? 1 : std::size_t(image.channels)),
        channelStep(layout == SampleLayout::linePlanar ? std::size_t(image.width) : 1) {}

  std::size_t operator()(int x, int channel) const { return x * pixelStep + channel * channelStep; }
};
