#pragma once

#include <array>
#include <optional>
#include <vector>

#include "imaging/bitmap.h"
#include "tonal/histogram_bars.h"
#include "tonal/ui/graphs/graph_widget.h"

/// A histogram: of the selected channels together, of each in a lane of its own, or of all over one another.
/// Lanes can have markers to drag. It only shows what it is given and tells what the mouse does. Its levels
/// stand above those of a `CblMarkerStrip` of the same width.
class HistogramView : public GraphWidget {
  Q_OBJECT
 public:
  enum Marker { shadowMarker, highlightMarker, midtoneMarker };

  struct Style {
    HistogramDisplay display{};
    std::uint8_t selection = 1;  ///< bit 0 the lightness, bits 1 to 3 red, green and blue
    bool rgbModel = true;        ///< false: light is on the left, in the colours of the inks, in percent
    bool forcesLanes = false;    ///< in the stacked mode a single channel has its markers too
    bool shadesOutside = true;   ///< dims what the shadow and highlight markers cut off
    bool operator==(const Style&) const = default;
  };
  /// Levels; the shadow may lie above the highlight, as in a negative.
  struct LaneMarkers {
    int shadow = 0, highlight = 255;
    std::optional<int> midtone{};
    int midtoneNumber = 0;  ///< stands beside the mid-tone marker
    bool operator==(const LaneMarkers&) const = default;
  };

  explicit HistogramView(QSize size = {268, 150});

  void setCounts(const DibHistograms& counts);
  void setHistogramStyle(const Style& style);
  /// Channel 0 is the lightness. A lane has no markers at first.
  void setLaneMarkers(int channel, const std::optional<LaneMarkers>& markers);
  /// Dotted lines stand at its three levels.
  void setMeasuredColor(std::optional<RgbColor> color);

  const DibHistograms& counts() const { return counts_; }
  /// The middle of a marker in the widget; nothing when it isn't shown.
  std::optional<QPointF> markerPlace(int channel, Marker marker) const;

 signals:
  void markerPressed(int channel, HistogramView::Marker marker);
  /// `level` is where the pointer would take the marker; it may lie outside 0 to 255.
  void markerDragged(int channel, HistogramView::Marker marker, int level);
  void markerReleased();

 private:
  struct Lane {
    int channel;
    QRectF area;
  };
  struct Hit {
    int channel;
    Marker marker;

    static constexpr int markersPerLane = 3;
    int handle() const { return channel * markersPerLane + marker; }
    static Hit ofHandle(int handle) { return {handle / markersPerLane, Marker(handle % markersPerLane)}; }
  };

  QRectF plot() const override;
  double placeOf(double level) const;
  double levelAt(double place) const;
  /// They count from the bottom; there are none unless the channels are stacked.
  std::vector<Lane> lanes() const;
  std::optional<int> levelOf(Hit marker) const;

  std::optional<int> handleAt(QPointF position) const override;
  void pressHandle(int handle, const QMouseEvent& event) override;
  void dragHandle(int handle, const QMouseEvent& event) override;
  void releaseHandle() override { emit markerReleased(); }

  void drawBackdrop(QPainter& painter) const override;
  void drawForeground(QPainter& painter) const override;
  void drawBars(QPainter& painter, const HistogramBars::Heights& heights, const QRectF& area,
                QColor color) const;
  void drawLaneMarkers(QPainter& painter, const Lane& lane) const;
  void drawMarker(QPainter& painter, const Lane& lane, Marker marker) const;
  void drawMeasuredColor(QPainter& painter) const;

  DibHistograms counts_;
  Style style_;
  std::array<std::optional<LaneMarkers>, 4> markers_;
  std::optional<RgbColor> measured_;
  double grip_ = 0;  ///< in a drag: the levels from the pointer to its marker
};
