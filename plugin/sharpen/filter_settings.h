#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/string_table.h"
#include "settings/frame_settings.h"

// The frame's choice of sharpening, descreening and grain removal, and what follows from it.

/// Steps of automatic sharpening that a source offers beside the normal one.
struct AutoSharpenLevels {
  int less = 0, more = 0;  ///< 0 to 3 each
};

/// The modes to choose from, in the order of the menu.
std::vector<EblFilterMode> offeredFilterModes(std::optional<AutoSharpenLevels> levels, bool descreening);
/// What menus and lists call the mode.
Text nameOfFilterMode(EblFilterMode mode);
/// Tells whether it is one of the modes that take strength and radius from the source.
bool isAutoSharpening(EblFilterMode mode);
/// Descreening at the frequency that the frame names, with or without the unsharp mask.
bool isManualDescreening(EblFilterMode mode);
/// Descreening at a frequency that is detected.
bool isAutoDescreening(EblFilterMode mode);
/// Gives the frame a mode that was picked from the menu, with the switches that belong to it.
void pickFilterMode(FrameSettings& frame, EblFilterMode mode);

/// What a source wants for its automatic sharpening from a resolution on.
struct SharpeningTableEntry {
  int resolution = 0, radius = 0, strength = 0;
};

/// The table of picture files for a mode: the same at every resolution. The result is empty for a mode that
/// isn't automatic.
std::vector<SharpeningTableEntry> lookupSharpeningTable(EblFilterMode mode);

/// Gives a frame with automatic sharpening its strength and radius class, from the source's table for its
/// mode, which rises by resolution. `resolutionCorrection` is the picture's own factor, where it has one.
void interpolateDeviceSharpening(FrameSettings& frame, std::span<const SharpeningTableEntry> table,
                                 double resolutionCorrection = 1);

/// Sets the frame to 100 percent at the resolution that descreening needs. `resolutions` are the selectable
/// ones of the picture; `steps` rounds up to one of the usual values.
void chooseDescreenScanResolution(FrameSettings& frame, std::span<const int> resolutions, bool steps);

/// Lines per inch from the end of a list text such as "Zeitung (85 lpi)"; 0 when there are none.
int parseScreenFrequencyText(std::string_view text);

/// What limits the screen frequency of a picture.
struct ScreenFrequencyRange {
  double width = 0, height = 0;           ///< largest area in inches
  std::span<const int> resolutions;       ///< selectable ones, rising
  int lowestScale = 0, highestScale = 0;  ///< percent
  int pictureResolution = 0;
};
int clampScreenFrequency(int frequency, const ScreenFrequencyRange& range);
/// Stores the frequency relative to the frame's resolution and returns it in whole lines per inch.
int setScreenFrequency(FrameSettings& frame, double linesPerInch);
