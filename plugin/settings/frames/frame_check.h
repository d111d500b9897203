#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "settings/frame_settings.h"

/// Brings every value of a frame into its range. Whatever comes from a file, the clipboard, a drop or a job
/// passes here, so that no other code needs to doubt a frame. A sound frame stays as it is.
void repairFrame(FrameSettings& frame);
/// The same for the values of one layer of dust removal, as a preset holds them.
void repairDefectLayer(DefectRemovalSettings& layer);

/// Makes the frame's own rectangle follow its scan rectangle: a turned frame is centred in it, and shrinks
/// when it doesn't fit.
void fitFrameIntoScanRect(FrameSettings& frame);
/// Keeps the points of a curve in their order and their range.
void repairCurveInputs(ChannelCurveBlock& block);

/// The repaired frame that a record holds; nothing when it isn't a record of the current version.
std::optional<FrameSettings> readFrameRecord(std::span<const std::byte> record);
