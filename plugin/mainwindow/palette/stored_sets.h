#pragma once

#include "workbench/preset_list.h"

class MainWorkbench;

/// All settings of one frame, apart from its place and name.
Presets settingsSets(MainWorkbench& workbench);
/// All frames of a picture. Each mode of the source has its own.
Presets frameSets(MainWorkbench& workbench);
