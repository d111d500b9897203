#pragma once

#include <chrono>
#include <string>

#include "settings/stores/record_store.h"

/// Opens a store that others have only for moments, such as work in the background. It waits for them, at
/// most this long.
StoreStatus openInTurn(TaggedRecordFile& store, const std::string& path,
                       std::chrono::milliseconds longestWait);
