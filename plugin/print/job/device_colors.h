#pragma once

#include <map>
#include <optional>
#include <vector>

#include "colormanagement/transforms/color_transform.h"
#include "imaging/row_source.h"
#include "print/page/page.h"

struct PrintColors {
  /// An RGB output profile. Without one the printer gets sRGB and manages the colours itself.
  CblIcmProfile printerProfile = {};
  RenderingIntent intent = RenderingIntent::perceptual;
  /// This describes pictures that have no profile; sRGB does when it is invalid.
  CblIcmProfile defaultProfile = {};
};

/// Throws `WorkFailed` with both names when there is no way between the profiles.
ColorTransform transformForPrint(const CblIcmProfile& source, const CblIcmProfile& destination,
                                 RenderingIntent intent);
/// RGB or CMYK rows in the same depth.
Rows transformRows(Rows rows, const ColorTransform& transform);
Rows reduceToEightBits(Rows rows);

/// Remembers the transforms from many profiles to one.
class TransformsTo {
 public:
  TransformsTo(CblIcmProfile destination, RenderingIntent intent)
      : destination_(std::move(destination)), intent_(intent) {}

  /// It gives nothing when the source is the destination.
  const std::optional<ColorTransform>& from(const CblIcmProfile& source);
  Rows convert(Rows rows, const CblIcmProfile& source);
  const CblIcmProfile& destination() const { return destination_; }

 private:
  CblIcmProfile destination_;
  RenderingIntent intent_;
  std::map<std::vector<std::byte>, std::optional<ColorTransform>> known_;  ///< by the source's bytes
};

/// Brings pictures and colours to a printer's profile, or to sRGB. It keeps its transforms, so one thread
/// uses it. Everything throws `WorkFailed` for a profile that can't be used.
class DeviceColors {
 public:
  /// An invalid profile stands for sRGB.
  explicit DeviceColors(const CblIcmProfile& printerProfile = {}, RenderingIntent intent = {});

  /// Gives RGB in 8 bits. Rows of 16 bits are reduced after their conversion.
  Rows convert(Rows rows, const CblIcmProfile& source);
  /// Black stays 0, so that the printer uses its black ink.
  PageColor convert(PageColor color);

 private:
  TransformsTo device_;
  std::optional<ColorTransform> fromSRgb_;
};
