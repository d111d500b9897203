#pragma once

#include "imagefiles/ui/album_row.h"
#include "imagefiles/ui/save_choice.h"

class QWidget;

/// The dialog for a batch, in which the name is put together from words and running numbers. It begins in
/// `album`, if that is chosen. The answer is false when the user cancels.
bool runOutputSettingsDialog(QWidget* owner, SaveChoice& choice, const AlbumChoice& album);
