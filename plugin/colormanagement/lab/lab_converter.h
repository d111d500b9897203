#pragma once

#include <array>

#include "colormanagement/profiles/color_profile.h"
#include "imaging/image_view.h"

/// Converts linear RGB, XYZ and L*a*b* of one RGB space into each other, in place. Rows are line-planar.
class CblLabConverter {
 public:
  /// `rgbScale` is full RGB and `xyzScale` the Y of white. Throws `DataError` when the primaries don't span a
  /// space.
  CblLabConverter(const RgbPrimaries& primaries, double rgbScale, double xyzScale);

  void rgbToXyz(ImageView<float> rows) const;
  void xyzToRgb(ImageView<float> rows) const;
  void xyzToLab(ImageView<float> rows) const;
  void labToXyz(ImageView<float> rows) const;
  void rgbToLab(ImageView<float> rows) const;
  void labToRgb(ImageView<float> rows) const;

 private:
  std::array<float, 9> toXyz_, toRgb_;
  std::array<float, 3> white_;
};

/// Gives those of the profile, or of Adobe RGB when it has none.
RgbPrimaries getProfilePrimariesOrDefault(const CblIcmProfile& profile);
