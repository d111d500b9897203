#pragma once

#include "settings/device_description.h"
#include "settings/stores/record_store.h"
#include "settings/stores/store_files.h"

/// Film or print, and the holder, as the source was used last, as far as it still offers that.
ScanMode loadScanMode(const TaggedRecordFile& deviceStore, const DeviceDescription& device);
bool saveScanMode(TaggedRecordFile& deviceStore, const ScanMode& mode);
