#pragma once

#include "imagefiles/ui/save_choice.h"

class QWidget;

/// The dialog for a batch, in which the name is put together from words and running numbers; false when the
/// user cancels.
bool runOutputSettingsDialog(QWidget* owner, SaveChoice& choice);
