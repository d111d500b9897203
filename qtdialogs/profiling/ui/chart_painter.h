#pragma once

#include <QPainter>
#include <array>
#include <optional>

#include "imaging/numbers/small_matrix.h"

/// A chart is alone in its area, or one of three that share it in a zigzag.
enum class ChartPosition { alone, upperRight, middleLeft, lowerRight };

/// Paints hexagons around a grey. Each step to the upper right adds red, to the upper left green, and
/// downwards blue; the steps of a patch are its index.
struct CblColorWheelChartPainter {
  Vector3 centreColor;
  double step;  ///< in thousandths of full scale
  int rings;
  std::optional<QColor> labelColor;  ///< Without one the patches have no labels.

  void drawChart(QPainter& painter, const QRect& area, ChartPosition position = ChartPosition::alone) const;

 private:
  struct Layout {
    QPointF centre;
    std::array<QPointF, 3> directions;
    QPolygonF hexagon;
  };

  Layout layout(const QRect& area, ChartPosition position) const;
  void drawPatch(QPainter& painter, const Layout& layout, const std::array<int, 3>& index) const;
};
