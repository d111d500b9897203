#pragma once

#include <functional>

#include "imaging/image_view.h"

/// Splits a row of interleaved pixels into the channels of the line-planar row `y`, each sample through
/// `convert`. The constant pixel size lets the compiler vectorise it.
template <int pixelSize, class Sample, class Convert = std::identity>
void splitPixels(const Sample* pixels, ImageView<Sample> lines, int y, const Convert& convert = {}) {
  for (int channel = 0; channel < lines.channels; ++channel) {
    Sample* out = lines.plane(y, channel).data();
    for (int x = 0; x < lines.width; ++x) out[x] = convert(pixels[x * pixelSize + channel]);
  }
}
