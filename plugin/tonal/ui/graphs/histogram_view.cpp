#include "tonal/ui/graphs/histogram_view.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <bit>
#include <cmath>

#include "tonal/level_numbers.h"
#include "tonal/ui/graphs/graph_look.h"
#include "widgets/controls/marker_strip.h"

namespace {

constexpr double lastLevel = 255;
constexpr double fillStrength = 0.55;
constexpr double markerReach = 9, labelWidth = 30, labelHeight = 16;  // points
constexpr std::array allMarkers = {HistogramView::shadowMarker, HistogramView::highlightMarker,
                                   HistogramView::midtoneMarker};

}  // namespace

HistogramView::HistogramView(QSize size) : GraphWidget(size, Qt::SizeHorCursor) {}

void HistogramView::setCounts(const DibHistograms& counts) {
  counts_ = counts;
  renewBackdrop();
}

void HistogramView::setHistogramStyle(const Style& style) {
  if (std::exchange(style_, style) != style) renewBackdrop();
}

void HistogramView::setLaneMarkers(int channel, const std::optional<LaneMarkers>& markers) {
  if (std::exchange(markers_.at(channel), markers) != markers) update();
}

void HistogramView::setMeasuredColor(std::optional<RgbColor> color) {
  if (std::exchange(measured_, color) != color) update();
}

QRectF HistogramView::plot() const {
  return QRectF(rect()).adjusted(CblMarkerStrip::endRoom, 0, -CblMarkerStrip::endRoom, 0);
}

double HistogramView::placeOf(double level) const {
  return plot().left() + plot().width() * (style_.rgbModel ? level : lastLevel - level) / lastLevel;
}

double HistogramView::levelAt(double place) const {
  const double level = (place - plot().left()) / std::max(plot().width(), 1.0) * lastLevel;
  return style_.rgbModel ? level : lastLevel - level;
}

std::vector<HistogramView::Lane> HistogramView::lanes() const {
  const int count = std::popcount(style_.selection);
  if (style_.display.mode != HistogramMode::stacked || (count < 2 && !style_.forcesLanes)) return {};
  std::vector<Lane> found;
  for (int channel = 0; channel < std::ssize(markers_); ++channel) {
    if (!(style_.selection >> channel & 1)) continue;
    const int above = count - 1 - int(found.size());
    QRectF area = plot();
    area.setTop(height() * above / count);
    area.setBottom(height() * (above + 1) / count);
    found.push_back({channel, area});
  }
  return found;
}

std::optional<int> HistogramView::levelOf(Hit hit) const {
  const std::optional<LaneMarkers>& markers = markers_.at(hit.channel);
  if (!markers) return {};
  if (hit.marker == midtoneMarker) return markers->midtone;
  return std::clamp(hit.marker == shadowMarker ? markers->shadow : markers->highlight, 0, 255);
}

std::optional<QPointF> HistogramView::markerPlace(int channel, Marker marker) const {
  const std::optional<int> level = levelOf({channel, marker});
  for (const Lane& lane : lanes()) {
    if (level && lane.channel == channel) return QPointF(placeOf(*level), lane.area.center().y());
  }
  return {};
}

std::optional<int> HistogramView::handleAt(QPointF position) const {
  std::optional<int> nearest;
  double least = markerReach;
  for (const Lane& lane : lanes()) {
    if (position.y() < lane.area.top() || position.y() >= lane.area.bottom()) continue;
    for (const Marker marker : allMarkers) {
      const std::optional<int> level = levelOf({lane.channel, marker});
      const double distance = level ? std::abs(placeOf(*level) - position.x()) : markerReach;
      if (distance < least) least = distance, nearest = Hit{lane.channel, marker}.handle();
    }
  }
  return nearest;
}

void HistogramView::pressHandle(int handle, const QMouseEvent& event) {
  const Hit hit = Hit::ofHandle(handle);
  grip_ = *levelOf(hit) - levelAt(event.position().x());
  emit markerPressed(hit.channel, hit.marker);
}

void HistogramView::dragHandle(int handle, const QMouseEvent& event) {
  const Hit hit = Hit::ofHandle(handle);
  emit markerDragged(hit.channel, hit.marker, qRound(levelAt(event.position().x()) + grip_));
}

void HistogramView::drawForeground(QPainter& painter) const {
  for (const Lane& lane : lanes()) drawLaneMarkers(painter, lane);
  if (measured_) drawMeasuredColor(painter);
}

void HistogramView::drawBackdrop(QPainter& painter) const {
  painter.setClipRect(plot());
  drawGraphGround(painter, plot(), 4, 1, palette());

  const HistogramBars bars(counts_, style_.selection, style_.display);
  const auto colorOf = [&](std::uint8_t channels) {
    return graphSelectionColor(channels, style_.rgbModel, palette());
  };
  if (const std::vector<Lane> stacked = lanes(); !stacked.empty()) {
    for (const Lane& lane : stacked) {
      const auto channel = std::uint8_t(1 << lane.channel);
      drawBars(painter, bars.average(channel), lane.area.adjusted(0, 1, 0, 0), colorOf(channel));
      if (lane.area.top() > 0) painter.fillRect(QRectF(0, lane.area.top(), width(), 1), palette().window());
    }
  } else if (style_.display.mode == HistogramMode::overlapping) {
    for (const std::uint8_t channels : {0b0001, 0b0010, 0b0100, 0b1000, 0b0110, 0b1010, 0b1100, 0b1110}) {
      if ((style_.selection & channels) != channels) continue;
      drawBars(painter, bars.overlap(channels), plot(), colorOf(channels));
    }
  } else {
    drawBars(painter, bars.average(style_.selection), plot(), colorOf(style_.selection));
  }
}

void HistogramView::drawBars(QPainter& painter, const HistogramBars::Heights& heights, const QRectF& area,
                             QColor color) const {
  // The end levels get a whole bar's width, so that clipped shadows and highlights show.
  const auto top = [&](double bars, double height) {
    return QPointF(placeOf(bars * lastLevel / double(heights.size())),
                   area.bottom() - height * area.height());
  };
  QPolygonF outline{top(0, 0), top(0, heights.front()), top(1, heights.front())};
  for (std::size_t level = 1; level < 255; ++level) outline.append(top(double(level) + 0.5, heights[level]));
  outline << top(255, heights.back()) << top(256, heights.back()) << top(256, 0);

  painter.setPen(Qt::NoPen);
  painter.setBrush(mixedColor(palette().base().color(), color, fillStrength));
  // Smoothing the fill of a jagged histogram takes many times as long, and the line hides its edge anyway.
  painter.setRenderHint(QPainter::Antialiasing, false);
  painter.drawPolygon(outline);
  painter.setRenderHint(QPainter::Antialiasing);
  QList<QLineF> edge;
  for (qsizetype i = 2; i + 1 < outline.size(); ++i) {
    const bool isEmpty = std::min(outline[i - 1].y(), outline[i].y()) >= area.bottom();
    if (!isEmpty) edge.append({outline[i - 1], outline[i]});
  }
  painter.setPen(QPen(color, 0));
  painter.drawLines(edge);
}

void HistogramView::drawLaneMarkers(QPainter& painter, const Lane& lane) const {
  if (!markers_[lane.channel]) return;
  if (style_.shadesOutside) {
    const double shadow = placeOf(*levelOf({lane.channel, shadowMarker}));
    const double highlight = placeOf(*levelOf({lane.channel, highlightMarker}));
    QRectF left = lane.area, right = lane.area;
    left.setRight(std::min(shadow, highlight));
    right.setLeft(std::max(shadow, highlight));
    for (const QRectF& outside : {left, right}) painter.fillRect(outside, withAlpha(Qt::black, 0.45));
  }
  for (const Marker marker : allMarkers) drawMarker(painter, lane, marker);
}

void HistogramView::drawMarker(QPainter& painter, const Lane& lane, Marker marker) const {
  const std::optional<int> level = levelOf({lane.channel, marker});
  if (!level) return;
  const bool isHovered = hovered() == Hit{lane.channel, marker}.handle();
  const QColor color = isHovered ? palette().link().color() : palette().text().color();
  const double x = onScreenPixel(placeOf(*level), painter);
  painter.setPen(QPen(withAlpha(color, isHovered ? 1 : 0.6), 1));
  painter.drawLine(QLineF(x, lane.area.top() + 2, x, lane.area.bottom() - 1));
  painter.setPen(QPen(isHovered ? color : palette().dark().color(), 1));
  painter.setBrush(marker == shadowMarker ? Qt::black : marker == highlightMarker ? Qt::white : Qt::gray);
  painter.drawRoundedRect(QRectF(x - 3, lane.area.center().y() - 4, 6, 14), 2, 2);

  // The numbers of shadow and highlight stand outside their range where there is room.
  const bool isMidtone = marker == midtoneMarker;
  const int number = isMidtone ? markers_[lane.channel]->midtoneNumber : shownLevel(*level, style_.rgbModel);
  const int opposite = *levelOf({lane.channel, marker == shadowMarker ? highlightMarker : shadowMarker});
  const bool prefersLeft = !isMidtone && x < placeOf(opposite);
  const bool isLeft = prefersLeft ? x - labelWidth > plot().left() : x + labelWidth > plot().right();
  const bool meetsOpposite =
      !isMidtone && isLeft != prefersLeft && std::abs(x - placeOf(opposite)) < labelWidth;
  const double top = meetsOpposite ? lane.area.bottom() - labelHeight : lane.area.top() + 2;
  const QRectF box(isLeft ? x - 4 - labelWidth : x + 4, top, labelWidth, labelHeight);
  const int alignment = int(isLeft ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignTop;
  const QString text = QString::number(number);
  const QRectF ground = painter.boundingRect(box, alignment, text).adjusted(-2, 0, 2, 0);
  painter.fillRect(ground, withAlpha(palette().base().color(), 0.75));  // the curve may reach up to here
  painter.setPen(color);
  painter.drawText(box, alignment, text);
}

/// Lines at the same level share the height.
void HistogramView::drawMeasuredColor(QPainter& painter) const {
  const std::array levels = {measured_->red, measured_->green, measured_->blue};
  for (int color = 0; color < 3; ++color) {
    const double share = height() / double(std::ranges::count(levels, levels[color]));
    const double top = share * double(std::count(levels.begin(), levels.begin() + color, levels[color]));
    const double x = onScreenPixel(placeOf(levels[color]), painter);
    const QLineF line(x, top, x, top + share);
    painter.setPen(QPen(palette().base(), 1));
    painter.drawLine(line);
    const int channel = style_.selection == 1 ? 0 : color + 1;
    painter.setPen(QPen(graphChannelColor(channel, style_.rgbModel, palette()), 1, Qt::DashLine));
    painter.drawLine(line);
  }
}
