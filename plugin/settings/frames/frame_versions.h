#pragma once

#include "platform/byte_reader.h"
#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"

struct PreferencesRecord;

// Frames that earlier versions of the program stored.

/// Reads a frame of any version as one of the current version. Throws `DataError` when the version isn't
/// known.
FrameSettings convertFrameRecordVersion(ByteReader& record);
/// Reads a frame from before frames had versions.
FrameSettings convertLegacyFrameRecord(ByteReader& record, const PreferencesRecord& preferences);

/// Tone blocks had this size before version 1.
inline constexpr std::size_t oldCurveBlockSize = 864;
/// Reads one of them, which may be cut behind its first 120 bytes.
ChannelCurveBlock upgradeCurveBlock(std::span<const std::byte> old);

/// Bring all frame lists in the store of an image source, or all frame sets in the application store, up to
/// the current types and version. What can't be converted stays as it is. It answers false when the store
/// can't be written.
bool convertOldFrameLists(TaggedRecordFile& deviceStore, const PreferencesRecord& preferences);
bool convertOldFrameSets(TaggedRecordFile& appStore, const PreferencesRecord& preferences);
