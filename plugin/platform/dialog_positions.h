#pragma once

#include <array>

#include "platform/geometry.h"

/// The top left corners of dialogs on the screen, by the numbers that the dialogs have for this purpose.
using DialogPositions = std::array<Point, 100>;
