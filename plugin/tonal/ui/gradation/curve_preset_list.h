#pragma once

#include "tonal/ui/tone_tools.h"
#include "workbench/correction_dialog.h"

/// Makes a combo box the list of curve presets, with the import of curve files.
void attachCurvePresets(CblDialog& dialog, int combo, ToneTools& tools, FrameEdit& edit);
