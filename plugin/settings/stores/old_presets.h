#pragma once

#include <cstdint>

#include "settings/stores/record_store.h"

/// This is the version of the presets which this program keeps in its store.
inline constexpr std::int32_t presetsVersion = 66205;

/// It gives 0 when the store has none.
std::int32_t readVersionRecord(const TaggedRecordFile& store);
bool writeVersionRecord(TaggedRecordFile& store, std::int32_t version);

/// Earlier versions kept sets of frames and curves in the store of a picture. This moves them to that of the
/// application, where they still wait to be converted; what can't be copied stays. It answers true when any
/// has moved.
bool moveOldPresets(TaggedRecordFile& deviceStore, TaggedRecordFile& appStore);
