#pragma once

#include <string>
#include <vector>

#include "session/host_facts.h"

struct PreferencesRecord;

/// Brings every preference into the range that the options allow, and takes back choices that name a file
/// which is gone or that this host can't follow. Sound preferences stay as they are.
void checkPreferences(PreferencesRecord& preferences, const PreferencesRecord& defaults,
                      const HostFacts& host);

/// The files of the profiles in whose place `checkPreferences` chooses others, as far as the pictures'
/// colours depend on them.
std::vector<std::string> missingProfiles(const PreferencesRecord& preferences);
