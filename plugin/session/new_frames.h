#pragma once

#include "imaging/orientation.h"
#include "settings/device_description.h"
#include "settings/frame_settings.h"
#include "settings/record_store.h"

/// The type of the application store's settings sets: one frame each.
constexpr RecordType settingsSetType = "Set1";

/// Gives the frame the settings of a set. Its name stays, and so does what belongs to its picture alone:
/// orientation, captions and retouching. False, and the frame as it was, when there is no such set.
bool applySettingsSetToFrame(const TaggedRecordFile& appStore, std::int32_t id, FrameSettings& frame,
                             bool keepsRectangle);

/// The settings of a frame of one picture for the whole of another.
FrameSettings carryOverFrame(FrameSettings frame, const DeviceDescription& from, const DeviceDescription& to);

PreviewOrientation orientationOfFrame(const FrameSettings& frame);
void setFrameOrientation(FrameSettings& frame, const PreviewOrientation& orientation);
