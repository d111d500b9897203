#pragma once

#include <cstddef>
#include <span>

#include "imaging/image_view.h"

/// Splits a row of interleaved red, green, blue into the channels of a line-planar one.
template <class Sample>
void splitChannels(std::span<const Sample> pixels, ImageView<Sample> line) {
  for (std::size_t channel = 0; channel < 3; ++channel) {
    const std::span<Sample> out = line.plane(0, int(channel));
    for (std::size_t x = 0; x < out.size(); ++x) out[x] = pixels[3 * x + channel];
  }
}
