#pragma once

#include <optional>
#include <string>

#include "settings/frame_settings.h"
#include "tonal/tone_tables.h"

struct PreferencesRecord;

// The statistics report: all options and frames as plain text, for the user's files and for the support.

/// What the preferences only name, or don't know. A name that wasn't found is empty.
struct ReportFacts {
  std::string defaultSettings{}, optionSet{};
  double activeGamma = 2.2;
  bool hostIsLauncher = false;
  std::string reflectiveProfile{}, transparencyProfile{}, internalProfile{}, outputProfile{};
  std::string embeddedProfile{}, profileToEmbed{}, separation{};
  bool outputIsRgb = true;

  // Of scanners.
  std::string halftone{};         ///< the name of the chosen one
  std::optional<int> aperture{};  ///< the number of the chosen one
  bool hasAutofocus = false, detectsOrientation = false, hasSwitchableLamp = false;
};

std::string writeSettingsReport(const PreferencesRecord& preferences, const ReportFacts& facts);
/// Frames count from 1.
std::string writeFrameReport(const FrameSettings& frame, int number, const PreferencesRecord& preferences,
                             const ReportFacts& facts, const ToneConditions& conditions);
