#pragma once

#include "imagefiles/ui/save_choice.h"
#include "settings/stores/record_store.h"

class QWidget;

/// The dialog for a batch, in which the name is put together from words and running numbers; false when the
/// user cancels.
bool runOutputSettingsDialog(QWidget* owner, SaveChoice& choice, TaggedRecordFile& store);
