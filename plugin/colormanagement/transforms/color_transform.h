#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "colormanagement/profiles/color_profile.h"
#include "imaging/bitmap.h"
#include "imaging/image_view.h"

/// Numbered as in profiles.
enum class RenderingIntent : std::uint32_t {
  perceptual = 0,
  relativeColorimetric = 1,
  saturation = 2,
  absoluteColorimetric = 3
};

class TransformEngine;

/// A finished conversion from one profile to another. It never changes, copies share its tables, and any
/// number of threads may use it.
///
/// Samples are grey; red, green, blue; cyan, magenta, yellow, black as amounts of ink; or L*a*b* with 256
/// steps of 16-bit samples for a unit of a* and b*, whose 0 is 32768, and L* 100 at 65280.
class ColorTransform {
 public:
  /// Throws `DataError` with the reason when there can be no such conversion.
  ColorTransform(const CblIcmProfile& source, const CblIcmProfile& destination, RenderingIntent intent);

  /// 1, 3 or 4.
  int sourceChannels() const;
  int destinationChannels() const;

  /// Converts whole rows on all processors. Source and destination may be the same rows when they have as
  /// many channels. A fourth channel behind red, green and blue stays. Throws `DataError` when the rows have
  /// fewer channels than the profiles. Sample is std::uint8_t or std::uint16_t.
  template <class Sample>
  void convert(SourceView<Sample> source, ImageView<Sample> destination, SampleLayout layout) const;
  template <class Sample>
  void convert(ImageView<Sample> rows, SampleLayout layout) const {
    convert<Sample>(rows, rows, layout);
  }

 private:
  std::shared_ptr<const TransformEngine> engine_;
};

/// Tells the user why there is no conversion between two profiles.
std::string describeMissingTransform(const CblIcmProfile& source, const CblIcmProfile& destination);

/// Shows colours as another device would: to its profile and back.
class CblIcmProofTransform {
 public:
  /// Does the way to the device in place of the profile; false when it failed.
  using Device = std::function<bool(ImageView<std::uint8_t> rows)>;

  /// Throws `DataError` when a profile can't be used.
  CblIcmProofTransform(const CblIcmProfile& source, const CblIcmProfile& target,
                       RenderingIntent toTarget = RenderingIntent::perceptual,
                       RenderingIntent back = RenderingIntent::relativeColorimetric);

  /// It answers false when the device failed; the pixels are unchanged then.
  bool translateBitmap(Bitmap& bitmap, const Rect& rect, const Device& device = {}) const;

 private:
  ColorTransform forward_, backward_;
};
