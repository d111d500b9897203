#pragma once

#include "pipeline/run_settings.h"

struct PreferencesRecord;

/// What runs and previews read of the preferences. Nothing below knows how these are stored.
PictureSettings pictureSettingsOf(const PreferencesRecord& preferences);
RunSettings runSettingsOf(const PreferencesRecord& preferences);
