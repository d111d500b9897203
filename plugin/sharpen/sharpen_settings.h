#pragma once

#include "settings/frame_settings.h"

/// What the line filters do to a picture; a copy, so that a run keeps its settings.
struct SharpenSettings {
  enum class Kind { none, unsharpMask, grainRemoval };

  Kind kind = Kind::none;
  int radius = 1;  ///< 1 to 3; grain removal always takes 3

  int threshold = 0;  ///< tenths of a level of 255
  int strength = 0;   ///< percent, as the values below
  int lightEdge = 0, darkEdge = 0;
  int oversharpen = 0;
  int sharpenUpTo = 100;
  bool softShadows = false;  ///< smooths where the tonal limit forbids sharpening
  bool negative = false;     ///< the tonal limit counts from white

  int grainThreshold = 0, grainStrength = 0;

  SharpenSettings() = default;
  SharpenSettings(const FrameSettings& frame, bool negativeFilm);

  /// Rows above and below a row that decide its result.
  int margin() const { return kind == Kind::none ? 0 : radius; }
};
