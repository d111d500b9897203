#pragma once

#include "workbench/correction_dialog.h"

// The groups of the sharpening dialog. `defaults` is where a double click on a slider leads.

/// Its list of presets is the dialog's to fill.
Node unsharpMaskGroup(FrameEdit& edit, const FrameSettings& defaults, bool isNegative);
Node grainGroup(FrameEdit& edit, const FrameSettings& defaults);
