#pragma once

#include <cstdint>
#include <string>

#include "session/host_facts.h"
#include "settings/preferences.h"
#include "settings/stores/record_store.h"
#include "tonal/curve_editing.h"

struct SettingsDocuments;

// The preferences stand in a document beside the application store, and a few of them in its records.

std::string appStorePath();
std::string preferencesDocumentPath();

/// The preferences as they are stored, and as this run can follow them: the disk with a profile may not be
/// mounted yet.
struct LoadedPreferences {
  PreferencesRecord stored, usable;
};

/// The defaults, overlaid with what is stored; `usable` is checked.
LoadedPreferences loadPreferences(const TaggedRecordFile& appStore, const HostFacts& host);
/// Choices of the scratch folder and of colours that this run couldn't follow stay stored until the user
/// makes others, which `loaded` notes.
bool savePreferences(TaggedRecordFile& appStore, SettingsDocuments& documents, const HostFacts& host,
                     PreferencesRecord preferences, LoadedPreferences& loaded);
/// Notes where the albums are, once they are there, so that a missing disk can be told from a first start.
void noteAlbumsFolder(SettingsDocuments& documents, const PreferencesRecord& preferences);
/// The sets of options that the user has given names.
constexpr RecordType optionSetType = "SOpt";

/// These are the preferences of the first start.
PreferencesRecord factoryPreferences(const HostFacts& host);

/// What the tone and colour tools remember.
struct ToolSwitches {
  ActivePoints activePoints = allPointsActive;
  std::int16_t colorBalanceGear = 1;

  bool operator==(const ToolSwitches&) const = default;
};
ToolSwitches loadToolSwitches(const TaggedRecordFile& appStore);
bool saveToolSwitches(TaggedRecordFile& appStore, const ToolSwitches& switches);
