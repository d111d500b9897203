#pragma once

#include "platform/string_table.h"
#include "settings/color_choices.h"

/// The output of a run, as far as its name depends on it.
struct RunOutput {
  bool isColor = false;
  int bitDepth = 8;
  OutputColor color = OutputColor::rgb;
  bool keepsHighBitRgb = false;  ///< more than 8 bits are delivered without conversion
  bool isOutputRgb = true;       ///< of `isOutputRgb`, for a run through a profile
};

/// This name stands before the message of a run: "CMYK: Bild schreiben...".
inline Text getColorModeNameId(const RunOutput& output) {
  if (!output.isColor) return output.bitDepth <= 1 ? Text::modeLineArt : Text::modeGrey;
  if (output.bitDepth >= 9 && output.keepsHighBitRgb) return Text::modeRgb;
  switch (output.color) {
    case OutputColor::profile:
      return output.isOutputRgb ? Text::modeRgb : Text::modeCmyk;
    case OutputColor::colorBlind:
    case OutputColor::cmyk:
      return Text::modeCmyk;
    case OutputColor::lab:
      return Text::modeLab;
    default:
      return Text::modeRgb;
  }
}
