#pragma once

#include "cameraraw/raw_picture.h"

class TaggedRecordFile;

bool isValidRawSettings(const RawDevelopmentSettings& settings);

/// What stored settings mean for a picture that was opened with `first`. "As shot" is that picture's own
/// balance, so the defaults, and the settings of another picture, fit it too. Unsound ones give `first`.
RawDevelopmentSettings adoptRawSettings(RawDevelopmentSettings stored, const RawDevelopmentSettings& first);

/// The same for the record of the picture's own store.
RawDevelopmentSettings loadRawSettings(const TaggedRecordFile& deviceStore,
                                       const RawDevelopmentSettings& first);
bool saveRawSettings(TaggedRecordFile& deviceStore, const RawDevelopmentSettings& settings);
