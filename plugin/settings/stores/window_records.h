#pragma once

#include <cstdint>
#include <optional>

#include "imaging/geometry/orientation.h"
#include "platform/dialog_positions.h"
#include "platform/geometry.h"
#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"
#include "settings/stores/store_files.h"

// What the program remembers of its windows and views. A missing record gives the defaults.

DialogPositions loadDialogPositions(const TaggedRecordFile& appStore);
bool saveDialogPositions(TaggedRecordFile& appStore, const DialogPositions& positions);

/// Tells how the preview is mirrored and turned. It gives nothing without a valid record: a picture's own
/// orientation counts then.
std::optional<PreviewOrientation> loadPreviewOrientation(const TaggedRecordFile& deviceStore);
bool savePreviewOrientation(TaggedRecordFile& deviceStore, const PreviewOrientation& orientation);

/// The part of the picture that the preview was zoomed to in this mode, in inches.
std::optional<DoubleRect> loadPreviewBox(const TaggedRecordFile& deviceStore, const ScanMode& mode);
bool savePreviewBox(TaggedRecordFile& deviceStore, const ScanMode& mode,
                    const std::optional<DoubleRect>& box);

/// State of the main window's button with four states, 0 to 3.
int loadTdemToolState(const TaggedRecordFile& appStore);
bool storeTdemToolState(TaggedRecordFile& appStore, int state);
/// The film format, from 0: the main window's button has two, the palette's list those of the source.
int loadTmffToolState(const TaggedRecordFile& appStore, int last = 1);
bool storeTmffToolState(TaggedRecordFile& appStore, int state);
