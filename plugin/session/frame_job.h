#pragma once

#include <optional>

#include "settings/stores/record_store.h"
#include "settings/stores/store_files.h"

// A host takes one picture in each round. Between the rounds of a job of several frames, the picture's store
// says which of its frames comes next, as they are numbered (`numberedFrames`).

/// Frames count from 0; it gives nothing when no job is under way.
std::optional<int> nextFrameOfJob(const TaggedRecordFile& deviceStore);
bool setNextFrameOfJob(TaggedRecordFile& deviceStore, const ScanMode& mode, int frame);
void clearFrameJob(TaggedRecordFile& deviceStore);

/// Tells the maker's other programs that a batch is running.
bool setBatchFlag(TaggedRecordFile& appStore);
void clearBatchFlag(TaggedRecordFile& appStore);

/// Tells whether a sound tells that a batch has ended.
bool loadBatchEndSound(const TaggedRecordFile& appStore);
void saveBatchEndSound(TaggedRecordFile& appStore, bool plays);
