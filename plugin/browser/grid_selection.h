#pragma once

#include <QSize>
#include <Qt>
#include <optional>

#include "browser/grid_element.h"

// The rules by which clicks and keys change the selection of a grid.

/// The selection becomes the run from its first element to the clicked one or, when no selected element comes
/// before that, from the clicked one to its last.
void selectRange(GridElements& elements, std::size_t clicked);

/// Tells where an arrow key leads from the selected element that lies furthest in its direction: to the
/// nearest cell in line with it, or else to the nearest one beyond it in any line.
std::optional<std::size_t> findElementInDirection(const GridElements& elements, QSize cell,
                                                  Qt::ArrowType arrow);
