#pragma once

#include "imaging/image_view.h"
#include "sharpen/band_window.h"
#include "sharpen/sharpen_settings.h"

enum class BandColor {
  grey,
  rgb,
  lab  ///< only the lightness is sharpened, and grain stays
};

/// Sharpens a picture, or takes its grain out, while it arrives in bands of any height. Rows are line-planar.
/// The outermost rows and columns stay as they are. A whole picture is one band.
template <class Sample>
class BandSharpener {
 public:
  BandSharpener(const SharpenSettings& settings, int width, BandColor color);

  /// Takes the next rows and writes those that are finished; returns their number. They lag behind by the
  /// margin of the settings until the `last` band brings the rest, so `finished` has room for that many rows
  /// more than `band`. It must not overlap `band`. The last one may be empty.
  int sharpenBand(ImageView<const Sample> band, ImageView<Sample> finished, bool last);

 private:
  void finishRow(int y, std::span<Sample> out) const;

  SharpenSettings settings_;
  int width_;
  BandColor color_;
  BandWindow<Sample> window_;
};
