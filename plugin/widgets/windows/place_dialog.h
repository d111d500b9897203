#pragma once

#include <QPoint>
#include <QRect>

#include "platform/dialog_positions.h"

class QWidget;

/// Tells where the dialogs of this program were last.
DialogPositions& dialogPositions();

/// This number stands for the middle of the screen.
inline constexpr int centredPosition = 99;

/// Moves a dialog to its remembered place, inside a screen that is there, and remembers where it goes from
/// now on. Systems that place windows themselves ignore the move.
void placeDialogAtSavedPosition(QWidget& dialog, int position);
/// The same with another place for a dialog that the user has never moved.
void placeDialogAtSavedPosition(QWidget& dialog, int position, QPoint usualPlace);

/// Where a window has to stand so that `area` shows it whole, or at least its title bar.
QPoint nearestPlaceInside(const QRect& area, QRect window);
