#pragma once

#include <cstddef>
#include <cstdint>

#include "imaging/image_view.h"
#include "imaging/parallel_rows.h"
#include "imaging/sample_depth.h"

/// The channels of a pixel, wherever they lie in its row.
template <class Sample>
struct PixelSamples {
  Sample* first;
  std::size_t channelStep;
  Sample& operator[](std::size_t channel) const { return first[channel * channelStep]; }
};

/// Calls `convert(in, out)` with the samples of every pixel, on all processors.
template <class In, class Out, class Convert>
void convertPixels(ImageView<In> source, ImageView<Out> destination, SampleLayout layout,
                   const Convert& convert) {
  const SamplePlaces from(source, layout), to(destination, layout);
  parallelRows(source.rows, [&](int y) {
    PixelSamples<In> in{source.row(y).data(), from.channelStep};
    PixelSamples<Out> out{destination.row(y).data(), to.channelStep};
    for (int x = 0; x < source.width; ++x) {
      convert(in, out);
      in.first += from.pixelStep, out.first += to.pixelStep;
    }
  });
}
