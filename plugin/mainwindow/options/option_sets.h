#pragma once

#include <optional>
#include <string>

#include "settings/preferences.h"
#include "settings/stores/presets.h"

// An option set holds what the options dialog shows, and for hot folders whether pictures are negatives, each
// at a fixed place of a record. What the program only remembers stays as it is when a set is loaded.

RecordBytes makeOptionSet(PreferencesRecord options);
/// `preferences` with the options of the set, still to be checked. It gives nothing when the record is no
/// set.
std::optional<PreferencesRecord> readOptionSet(const RecordBytes& record, PreferencesRecord preferences);
bool matchesOptionSet(const RecordBytes& record, const PreferencesRecord& options);
/// The id of a stored set with these options; 0 when there is none.
std::int32_t findMatchingOptionSet(const TaggedRecordFile& appStore, const PreferencesRecord& options);

/// A path among the options that a set has no room for; empty when all fit.
std::string findOverlongPath(PreferencesRecord options);
