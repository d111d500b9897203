#pragma once

#include "settings/device_description.h"
#include "settings/stores/record_store.h"
#include "settings/stores/store_files.h"

/// Film or print, and the holder, as the source was used last, as far as it still offers that.
ScanMode loadScanMode(const TaggedRecordFile& deviceStore, const DeviceDescription& device);
/// Whether the picture is a negative: what it was when the user worked on it, and a positive when this
/// program has made it from one. Empty when the last choice counts.
std::optional<bool> knownPolarity(const std::string& picture, const TaggedRecordFile& deviceStore);
bool saveScanMode(TaggedRecordFile& deviceStore, const ScanMode& mode);
