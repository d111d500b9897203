#pragma once

/// The output of a run, as far as its name depends on it.
struct OutputColors {
  bool isColor = false;
  int bitDepth = 8;
  int colorMode = 0;
  bool keepsHighBitRgb = false;  ///< more than 8 bits are delivered without conversion
  bool isOutputRgb = true;       ///< the working colour space is valid for RGB
};

/// The string id of the name that stands before the message of a run: "CMYK: Bild schreiben...".
inline int getColorModeNameId(const OutputColors& output) {
  constexpr int lineArt = 16100, grey = 16101, rgb = 16102, cmyk = 16103, lab = 16104;
  if (!output.isColor) return output.bitDepth <= 1 ? lineArt : grey;
  if (output.bitDepth >= 9 && output.keepsHighBitRgb) return rgb;
  switch (output.colorMode) {
    case 2:
      return output.isOutputRgb ? rgb : cmyk;
    case 3:
    case 5:
      return cmyk;
    case 4:
      return lab;
    default:
      return rgb;
  }
}
