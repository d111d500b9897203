#pragma once

#include "settings/preferences.h"

/// The output of a run, as far as its name depends on it.
struct RunOutput {
  bool isColor = false;
  int bitDepth = 8;
  OutputColor color = OutputColor::rgb;
  bool keepsHighBitRgb = false;  ///< more than 8 bits are delivered without conversion
  bool isOutputRgb = true;       ///< of `isOutputRgb`, for a run through a profile
};

/// The string id of the name that stands before the message of a run: "CMYK: Bild schreiben...".
inline int getColorModeNameId(const RunOutput& output) {
  constexpr int lineArt = 16100, grey = 16101, rgb = 16102, cmyk = 16103, lab = 16104;
  if (!output.isColor) return output.bitDepth <= 1 ? lineArt : grey;
  if (output.bitDepth >= 9 && output.keepsHighBitRgb) return rgb;
  switch (output.color) {
    case OutputColor::profile:
      return output.isOutputRgb ? rgb : cmyk;
    case OutputColor::colorBlind:
    case OutputColor::cmyk:
      return cmyk;
    case OutputColor::lab:
      return lab;
    default:
      return rgb;
  }
}
