#pragma once

#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"

/// Gives `target` the output settings and corrections of `source`. Its place, name and records stay.
void copyFrameSettings(const FrameSettings& source, FrameSettings& target);
/// It also takes the layers of dust removal, and a copy of the caption. It answers false when the store has
/// no room for that.
bool copyLayersAndCaption(const FrameSettings& source, FrameSettings& target, TaggedRecordFile& deviceStore);

/// What a frame that begins again keeps of the one it was.
FrameSettings withNameAndCaption(FrameSettings fresh, const FrameSettings& former);
