#pragma once

#include <cstdint>
#include <vector>

#include "sharpen/descreen/mirrored_band.h"

/// Measures how much a picture varies around each pixel once its screen is smoothed away: the standard
/// deviation in 11 x 11 pixels, in levels of 255, as the mean of the channels.
class ContrastMeter {
 public:
  /// `period` is that of the screen, in pixels.
  ContrastMeter(double cutoff, double period, int channels);

  int margin() const;
  /// `band` has `margin` more rows above and below those of `map`.
  template <class Sample>
  void measure(SourceView<Sample> band, ImageView<std::uint8_t> map);

 private:
  std::vector<float> taps_;
  std::vector<std::uint8_t> shares_;  ///< what a channel adds to the map, by its variance
  MirroredBandBuffer<std::uint8_t> alongRows_, smoothed_;
};
