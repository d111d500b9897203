#pragma once

#include "workbench/correction_dialog.h"
#include "workbench/preset_list.h"

/// The user's settings of the unsharp mask. Choosing one switches the mask on.
Presets sharpenPresets(FrameEdit& edit);
