#pragma once

#include <QPainter>
#include <QTransform>

#include "print/layout/layout.h"

/// Draws what the canvas shows and the print doesn't. The painter counts in points of the screen, and `view`
/// takes the sheet's millimetres there.
struct PageAids {
  QPainter& painter;
  QTransform view;
  QRect area;  ///< Only this is being painted.
  const Layout& layout;
  const Paper& paper;
  QColor accent;

  /// The ground, the sheet, and the outlines that pictures may cover.
  void drawSheet() const;
  /// Fades what the printer can't reach.
  void veilUnprintable() const;
  void drawGrid() const;
  void drawGuides() const;
  /// The outline of an empty cell or a free text, and the handles of what is selected.
  void drawMarks(const LayoutElement& element) const;
  /// `box` lies as it does before the element's angle is applied.
  void drawTextBox(const PageElement& element, const DoubleRect& box) const;
  /// Tells that a free text goes on below its frame.
  void drawOverflowMark(const LayoutElement& element) const;
  void drawBand(const DoubleRect& band) const;
  void drawDropTarget(const LayoutElement& cell) const;
};

/// Marks reach so many points beyond an element's frame.
constexpr int reachOfMarks = 28;
