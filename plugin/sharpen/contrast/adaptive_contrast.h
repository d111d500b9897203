#pragma once

#include "imaging/row_source.h"
#include "platform/geometry.h"
#include "platform/progress.h"
#include "settings/frame_settings.h"

/// All in percent.
struct ContrastSettings {
  int strength = 50;
  int shadowWidth = 25;  ///< brighter tones stay as they are
  int saturation = 25;   ///< the colour that lifted shadows keep

  static ContrastSettings of(const FrameSettings& frame) {
    return {frame.adaptiveContrastAmount, frame.adaptiveContrastLights, frame.adaptiveContrastShadows};
  }
};

/// Lifts the shadows of grey or coloured rows and stretches their local contrast. All rows are read within
/// this call. They may be a part of the frame: `whole` is where that lies, counted from their first pixel.
Rows applyAdaptiveContrast(Rows rows, const ContrastSettings& settings, const Rect& whole,
                           const std::string& scratchFolder, Progress& progress);
