#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "imaging/image_view.h"
#include "settings/frame_settings.h"
#include "sharpen/band_window.h"

struct RedEyeSettings {
  double levelThreshold = 0.31;  ///< a pixel is red when its red is above this part of full scale ...
  double ratioThreshold = 2;     ///< ... and at least this many times its green
  double greyFactor = 0.7;       ///< red turns into this part of the green
  double strength = 1.8;

  RedEyeSettings() = default;
  explicit RedEyeSettings(const FrameSettings& frame);
};

/// Takes the red out of eyes while a picture, or an area of it, arrives in bands. It acts where a selection
/// mask has weight, on pixels with red neighbours.
template <class Sample>
class CblWeightedMask {
 public:
  /// Fills in the mask's weights for a row, 0 to 255; rows are counted from the first one that arrives.
  /// Several threads call it at once.
  using MaskRow = std::function<void(int y, std::span<std::uint8_t> weights)>;

  CblWeightedMask(const RedEyeSettings& settings, SampleLayout layout, MaskRow maskRow);

  /// Takes the next rows and writes those that are finished; returns their number. They lag behind by one row
  /// until the `last` band, so `finished` has room for one row more than `band`. It must not overlap `band`.
  /// Channels after the third are copied.
  int pushLines(ImageView<const Sample> band, ImageView<Sample> finished, bool last);

 private:
  void finishRow(int y, ImageView<Sample> finished, int index) const;

  RedEyeSettings settings_;
  SampleLayout layout_;
  MaskRow maskRow_;
  BandWindow<Sample> window_;
};
