#pragma once

#include <string>

#include "colormanagement/transforms/color_transform.h"
#include "settings/color_choices.h"

/// What the user has chosen about the colours of pictures. A profile is named by its path; one that isn't
/// chosen is empty.
struct ColorSettings {
  InputMatching inputMatching = InputMatching::embeddedProfile;
  std::string inputProfile = {}, filmProfile = {};  ///< of a scanner: for prints and all files, and for film
  std::string calibration = {};                     ///< the name of its file

  std::string workingProfile = {}, greyProfile = {};
  RenderingIntent intent = RenderingIntent::perceptual;

  OutputColor outputColor = OutputColor::rgb;
  std::string outputProfile = {};
  std::string separation = {};  ///< the file name of an ".ast" file or a CMYK profile; empty: the default
  std::string inkTable = {};    ///< the file name of a separation of the older kind
  bool embedsProfile = true;

  const std::string& inputProfileFor(bool isFilm) const { return isFilm ? filmProfile : inputProfile; }

  bool operator==(const ColorSettings&) const = default;
};
