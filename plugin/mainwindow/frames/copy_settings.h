#pragma once

#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"

/// Gives `target` the output settings and corrections of `source`. Its place, name and records stay.
void copyFrameSettings(const FrameSettings& source, FrameSettings& target);
/// It also takes the layers of dust removal, and copies of the IPTC and cloning records. The records that
/// `target` named before are not touched. It answers false when the store has no room for the copies.
bool copyFrameLayersAndRecords(const FrameSettings& source, FrameSettings& target,
                               TaggedRecordFile& deviceStore);

/// What a frame that begins again keeps of the one it was.
FrameSettings withNameAndCaption(FrameSettings fresh, const FrameSettings& former);
