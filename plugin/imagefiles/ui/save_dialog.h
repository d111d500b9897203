#pragma once

#include "imagefiles/ui/save_choice.h"
#include "settings/stores/record_store.h"

class QWidget;

/// The dialog for one picture; false when the user cancels. It begins in the folder that it last ended in.
/// Whether a file may be replaced is asked when the picture is written.
bool runSaveWithAlbumDialog(QWidget* owner, SaveChoice& choice, TaggedRecordFile& store);
