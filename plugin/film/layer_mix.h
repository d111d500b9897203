#pragma once

#include <array>
#include <vector>

#include "imaging/statistics/preview_measurements.h"
#include "settings/frame_settings.h"

/// Tells from 0 to 1 how hard a channel is pushed against 0 where the film is dense, beside the channel
/// before it. The ranges are samples from 0 to 1.
double pushOfChannel(FilmRange own, FilmRange before, double sourceGamma);

/// A camera makes colours stronger by taking light of one channel from the next. Behind an orange mask, that
/// leaves little or nothing of blue, and of green in a dense negative, and no table can turn such a channel
/// back. This gives the light back: some of red to green, and some of green to blue.
///
/// How much follows from the frame's film parameters alone. For a sound scan it is nothing.
class LayerMix {
 public:
  LayerMix() = default;
  LayerMix(const FrameSettings& frame, double sourceGamma);

  /// It runs from 0 to 1.
  double strength() const { return strength_; }
  bool changesSamples() const { return strength_ > 0; }
  Rgb16 mixed(Rgb16 color) const;
  /// The rows are line-planar, and may be the same.
  void mix(SourceView<std::uint16_t> from, ImageView<std::uint16_t> to) const;
  /// Gives the frame with the film parameters of the mixed samples, to make their tables from.
  FrameSettings withMixedRanges(FrameSettings frame) const;

 private:
  float sumOfLights(float one, float other) const;
  std::array<float, 3> mixedLevels(std::array<float, 3> levels) const;

  double strength_ = 0;
  std::array<float, 3> shares_{};  ///< Each channel gets this share of the sample before it.
  std::vector<float> sums_;        ///< These samples hold the light of 1 and of a sample from 0 to 1.
};
