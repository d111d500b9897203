#pragma once

#include "session/host_facts.h"
#include "settings/preferences.h"

/// Brings every preference into the range that the options allow, and takes back choices that name a file
/// which is gone or that this host can't follow. Sound preferences stay as they are.
void checkPreferences(PreferencesRecord& preferences, const PreferencesRecord& defaults,
                      const HostFacts& host);
