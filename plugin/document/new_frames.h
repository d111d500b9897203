#pragma once

#include "imaging/geometry/orientation.h"
#include "pipeline/source/source_image.h"
#include "settings/frames/frame_list.h"
#include "settings/preferences.h"
#include "settings/stores/record_store.h"

/// The type of the application store's settings sets: one frame each.
constexpr RecordType settingsSetType = "Set1";

/// Gives the frame the settings of a set. Its name stays, and so does what belongs to its picture alone:
/// orientation, captions and retouching. It answers false, and the frame as it was, when there is no such
/// set.
bool applySettingsSetToFrame(const TaggedRecordFile& appStore, std::int32_t id, FrameSettings& frame,
                             bool keepsRectangle);
/// The same for a set that has been read.
bool applySettingsRecord(std::span<const std::byte> record, FrameSettings& frame, bool keepsRectangle);

/// Caption, clone strokes and red eyes: the records that these name stand in the store of one picture. A
/// film's measurement holds for one picture too.
void copyPictureRecords(const FrameSettings& from, FrameSettings& to);

/// The settings of a frame of one picture for the whole of another. That stands upright, turned by as much as
/// the user has turned the first.
FrameSettings carryOverFrame(FrameSettings frame, const SourceImage& from, const SourceImage& to);

/// The frame gets the picture's own resolution.
void keepPictureResolution(FrameSettings& frame, const DeviceDescription& device);
/// A title that is too long is cut before its extension.
void setFrameTitle(FrameSettings& frame, const std::string& title);

/// The rules that follow from the picture alone; they let any film profile pass.
FrameRules frameRulesOf(const SourceImage& image);

PreviewOrientation orientationOfFrame(const FrameSettings& frame);
void setFrameOrientation(FrameSettings& frame, const PreviewOrientation& orientation);

/// Leaves out what the program works out by itself, so that only the user's changes tell two frames apart.
FrameSettings withoutDerivedValues(FrameSettings frame, const ScanMode& mode);

/// Tells whether anyone has given the frame tones, be it while it was in colour or in grey. An automatic that
/// nobody watches leaves such a frame alone.
bool hasTonesOfItsOwn(const FrameSettings& frame, const PreferencesRecord& preferences);
