#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "session/host_facts.h"
#include "settings/preferences.h"
#include "settings/stores/record_store.h"

struct SettingsDocuments;

// The preferences stand in a document beside the application store, and a few of them in its records.

std::string appStorePath();
std::string preferencesDocumentPath();

/// The defaults, overlaid with what is stored, and checked.
PreferencesRecord loadPreferences(const TaggedRecordFile& appStore, const HostFacts& host);
bool savePreferences(TaggedRecordFile& appStore, SettingsDocuments& documents, const HostFacts& host,
                     PreferencesRecord preferences);
/// These are the preferences of the first start.
PreferencesRecord factoryPreferences(const HostFacts& host);

/// What the tone and colour tools remember.
struct ToolSwitches {
  std::array<std::uint8_t, 7> activePoints{1, 1, 1, 1, 1, 1, 1};  ///< of the curve
  std::int16_t colorBalanceGear = 1;

  bool operator==(const ToolSwitches&) const = default;
};
ToolSwitches loadToolSwitches(const TaggedRecordFile& appStore);
bool saveToolSwitches(TaggedRecordFile& appStore, const ToolSwitches& switches);
