#pragma once

#include "pipeline/run_settings.h"

struct PreferencesRecord;

/// What runs and previews read of the preferences. Nothing below knows how these are stored.
RunSettings runSettingsOf(const PreferencesRecord& preferences);
