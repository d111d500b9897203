#pragma once

#include <optional>

#include "batch/entry_document.h"

class QWidget;

/// Asks with which settings new entries begin. `areFrames` says that they are frames of the open picture, and
/// not files. The answer is empty when the user cancels.
std::optional<NewEntryOptions> runJobOptionsDialog(QWidget* owner, const PictureDocument& open,
                                                   bool areFrames);
