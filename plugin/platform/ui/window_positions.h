#pragma once

#include <array>

#include "platform/geometry.h"

class QWidget;

/// Where the windows of the program were last, by the numbers that the dialogs have for this purpose.
using WindowPositions = std::array<Point, 100>;
WindowPositions& windowPositions();

/// This number stands for the middle of the screen.
inline constexpr int centredPosition = 99;

/// Moves the window to its remembered place, inside a screen that is there, and remembers where it goes from
/// now on. Systems that place windows themselves ignore the move.
void placeDialogAtSavedPosition(QWidget& window, int position);
