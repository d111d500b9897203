#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "colormanagement/color_settings.h"
#include "colormanagement/profiles/color_profile.h"
#include "colormanagement/transforms/color_transform.h"
#include "settings/frame_settings.h"

/// A conversion that the settings ask for, or don't.
class SettingsTransform {
 public:
  SettingsTransform() = default;
  SettingsTransform(const std::string& source, const std::string& destination, RenderingIntent intent);

  /// Delivered pictures use this; it gives nothing when no conversion is asked for. Throws `DataError` with
  /// the reason when one is, but can't be made.
  const std::optional<ColorTransform>& wanted() const;
  /// Previews use this, and go on without a transform that can't be made.
  const std::optional<ColorTransform>& available() const { return transform_; }

 private:
  std::optional<ColorTransform> transform_;
  std::string problem_;
};

/// The profile of grey pictures: the chosen one, or else the program's own.
CblIcmProfile greyProfileOf(const ColorSettings& settings);
/// What each neutral colour of `source`, in 16 bits, is in the profile of grey pictures. Throws `DataError`
/// when one of the profiles can't be used.
std::vector<std::uint16_t> greyLevelsOf(const CblIcmProfile& source, const ColorSettings& settings);

/// Which profile describes the colours of a delivered frame.
enum class SourceProfileKind {
  none = 0,
  input = 1,
  working = 2,  ///< for grey frames the grey profile
  output = 3,
  separation = 4,
  embedded = 5,     ///< the one in the picture's file
  imageSource = 6,  ///< the one that the image source names
};

/// What the image source knows about the colours of its picture.
struct ImageSourceProfiles {
  /// These describe the picture with and without corrections. One that isn't set leaves the choice to the
  /// settings, an invalid one says that there is none.
  std::optional<CblIcmProfile> processed, unprocessed;
  CblIcmProfile embedded;  ///< in the picture's file
  bool isFilm = false, isNegative = false;
};

/// `frame` may be missing.
SourceProfileKind selectSourceProfileKind(const ColorSettings& settings, const FrameSettings* frame,
                                          const ImageSourceProfiles& source);
/// The profile to embed in the delivered frame, invalid when there is none. An output profile counts only
/// when the picture could be converted to it.
CblIcmProfile deliveredProfile(const ColorSettings& settings, const FrameSettings* frame,
                               const ImageSourceProfiles& source);
