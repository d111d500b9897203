#pragma once

#include <QPoint>

#include "platform/dialog_positions.h"

class QWidget;

/// Tells where the dialogs of this program were last.
DialogPositions& dialogPositions();

/// Moves a dialog to its remembered place, and remembers where it goes from now on. Systems that place
/// windows themselves ignore the move.
void placeDialogAtSavedPosition(QWidget& dialog, int position);
/// The same with another place for a dialog that the user has never moved.
void placeDialogAtSavedPosition(QWidget& dialog, int position, QPoint usualPlace);
