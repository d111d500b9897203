#pragma once

#include <optional>
#include <span>

#include "batch/entry_document.h"

class QWidget;

/// Asks with which settings new entries begin. `frames` are those of the open picture that they are made of,
/// and none for files. The answer is empty when the user cancels.
std::optional<NewEntryOptions> runJobOptionsDialog(QWidget* owner, const PictureDocument& open,
                                                   std::span<const FrameSettings> frames = {});
