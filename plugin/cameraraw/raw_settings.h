#pragma once

#include <optional>

#include "cameraraw/raw_picture.h"

class TaggedRecordFile;

/// Settings from outside must pass this.
bool isValidRawSettings(const RawDevelopmentSettings& settings);

/// From the picture's own store; nothing when it has no valid ones.
std::optional<RawDevelopmentSettings> loadRawSettings(const TaggedRecordFile& deviceStore);
bool saveRawSettings(TaggedRecordFile& deviceStore, const RawDevelopmentSettings& settings);
