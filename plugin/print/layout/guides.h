#pragma once

#include <optional>

#include "print/layout/layout.h"

// The grid, the guides of the current page, and what snaps or jumps to them. `point` is the length of one
// point of the screen in millimetres.

/// The grid's lines along one axis.
struct GridLines {
  double first = 0, step = 0;
  int count = 0;

  double position(int index) const { return first + index * step; }
};
GridLines gridColumns(const GridSettings& grid, const Paper& paper);
GridLines gridRows(const GridSettings& grid, const Paper& paper);

/// The position of the guide in its page's list. Hidden guides are never hit.
std::optional<std::size_t> hitTestGuide(const Layout& layout, DoublePoint place, double point);

/// Tells how far dragged bounds must move to lie on a guide, else on the grid, else on an edge of the
/// printable area.
DoublePoint snapOffset(const Layout& layout, const Paper& paper, const DoubleRect& bounds, double point);
/// A dragged handle snaps to guides and grid only.
DoublePoint snapHandle(const Layout& layout, const Paper& paper, DoublePoint place, double point);

enum class ArrowKey { left, up, right, down };

/// Moves each selected element to the next guide, grid line or edge of the printable area.
void jumpToNextLine(Layout& layout, const Paper& paper, ArrowKey key);
void moveSelected(LayoutPage& page, ArrowKey key, double distance);
/// The partners move along.
void moveSelected(LayoutPage& page, DoublePoint offset);
