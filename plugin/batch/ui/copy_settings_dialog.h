#pragma once

#include "batch/copy_setting.h"

class QWidget;

/// Asks which groups of settings are copied; false when the user cancels. What only a scanner has is offered
/// when `device` has it.
bool runCopySettingsDialog(QWidget* owner, const DeviceDescription& device, CopySettingsChoice& choice);
