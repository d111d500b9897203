#include "qtdialogs/profiling/ui/chart_painter.h"

#include <algorithm>

#include "qtdialogs/profiling/neutrality_edit.h"

namespace {

/// This share of a cell stays empty.
constexpr double patchGap = 0.05;

}  // namespace

void CblColorWheelChartPainter::drawChart(QPainter& painter, const QRect& area,
                                          ChartPosition position) const {
  const Layout places = layout(area, position);
  drawPatch(painter, places, {});
  for (std::size_t channel = 0; channel < 3; ++channel) {
    std::array<int, 3> index{};
    int &own = index[channel], &next = index[(channel + 1) % 3];
    for (own = 1; own <= rings; ++own) {
      for (next = 0; next <= rings; ++next) drawPatch(painter, places, index);
    }
  }
}

CblColorWheelChartPainter::Layout CblColorWheelChartPainter::layout(const QRect& area,
                                                                    ChartPosition position) const {
  const QSizeF one(2 * rings + 4 / 3.0, 2 * rings + 1), three(3 * rings + 4 / 3.0, 5 * rings + 3.5);
  const QSizeF all = position == ChartPosition::alone ? one : three, spare = (all - one) / 2;
  const double across = area.width() / all.width(), down = area.height() / all.height();
  const double right = position == ChartPosition::middleLeft ? -1 : 1;
  const double lower = position == ChartPosition::upperRight   ? -1
                       : position == ChartPosition::lowerRight ? 1
                                                               : 0;

  const QPointF red(across, -down / 2), green(-across, -down / 2), blue(0, down);
  QPolygonF hexagon({red - green, red - blue, green - blue, green - red, blue - red, blue - green});
  for (QPointF& corner : hexagon) corner *= (1 - patchGap) / 3;
  return {area.center() + QPointF(right * spare.width() * across, lower * spare.height() * down),
          {red, green, blue},
          hexagon.translated(-blue * patchGap / 2)};
}

void CblColorWheelChartPainter::drawPatch(QPainter& painter, const Layout& layout,
                                          const std::array<int, 3>& index) const {
  QPointF place = layout.centre;
  Vector3 color = centreColor;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    place += index[channel] * layout.directions[channel];
    color = shiftedChannel(color, channel, index[channel] * step / 1000);
  }
  const auto level = [&](std::size_t channel) { return qRound(255 * std::clamp(color[channel], 0.0, 1.0)); };
  const QPolygonF hexagon = layout.hexagon.translated(place);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(level(0), level(1), level(2)));
  painter.drawPolygon(hexagon);
  if (!labelColor) return;

  const QRectF box = hexagon.boundingRect();
  painter.setPen(*labelColor);
  painter.drawText(QRectF(box.left(), box.bottom() - 10, box.width(), 10), Qt::AlignCenter | Qt::TextDontClip,
                   QString("%1-%2-%3").arg(index[0]).arg(index[1]).arg(index[2]));
}
