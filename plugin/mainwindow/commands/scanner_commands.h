#pragma once

#include <functional>

#include "settings/device_description.h"
#include "settings/frame_settings.h"

class MainWorkbench;

/// The switches that only a scanner has. Each is visible while the description of the source offers it.
void addScannerCommands(MainWorkbench& workbench, std::function<const DeviceDescription&()> device);

/// Off and on by layers; with an infrared channel off, automatic and by layers. A raw frame without one stays
/// off.
DefectRemovalMode nextDustRemovalMode(DefectRemovalMode mode, bool hasInfrared, bool isRaw);
/// The button that goes through these modes.
void addDustRemovalSwitch(MainWorkbench& workbench);
