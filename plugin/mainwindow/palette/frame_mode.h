#pragma once

#include <string>

#include "settings/device_description.h"
#include "settings/frame_settings.h"

/// Colour and depth of a delivered frame, in the order of the list "Bildmodus".
enum class FrameMode { color, grey, lineArt, deepColor, deepGrey, rawColor, rawGrey };
constexpr int frameModeCount = int(FrameMode::rawGrey) + 1;

FrameMode frameModeOf(const FrameSettings& frame);
std::string frameModeName(FrameMode mode, const DeviceDescription& device);
/// The samples are delivered as the file has them.
constexpr bool isRawMode(FrameMode mode) {
  return mode >= FrameMode::rawColor;
}

/// It also drops what the mode can't have. `qualityFactor` is what a frame gets that is line art no longer.
void applyScanMode(FrameSettings& frame, FrameMode mode, const DeviceDescription& device,
                   double qualityFactor);

/// Tells the user what a change of mode has taken from the frame. The text is empty when that is nothing.
std::string sideEffectOfMode(const FrameSettings& before, const FrameSettings& after);
