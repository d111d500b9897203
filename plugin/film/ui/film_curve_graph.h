#pragma once

#include <optional>

#include "film/curve_editing.h"
#include "tonal/ui/graphs/curve_graph.h"

/// The curves of a film at one exposure. A click zooms in, with Alt or the right button out, and a drag with
/// Shift moves the view. While it is editable, its points are dragged; Alt or the right button adds one on
/// the curve, and Alt with Shift or the right button takes one away.
class FilmCurveGraph : public CurveGraph {
  Q_OBJECT
 public:
  struct Content {
    FilmCurveSet set;
    double exposure = 0.5;
    int channel = 0;
    bool isEditable = false;
    std::optional<FilmColor> reference{};  ///< the outputs that are marked on the curves
  };

  FilmCurveGraph();
  void setContent(Content content);

 signals:
  /// It is called before the first change of a gesture.
  void editStarted();
  void curvesEdited(const FilmCurveSet& set);
  /// The same for a step of a drag, which `handleReleased` ends.
  void curvesDragged(const FilmCurveSet& set);

 private:
  const FilmCurve& curve() const {
    return content_.set[selectCurveForExposure(content_.set, content_.exposure)];
  }
  /// These convert between places from 0 to 1 and the levels of the graph, which shows a part of them.
  QPointF toGraph(DoublePoint place) const;
  DoublePoint fromGraph(QPointF levels) const;
  DoublePoint placeAt(QPointF position) const;
  double heightAt(int channel, double input) const;
  std::optional<int> pointAt(QPointF position) const;
  bool isOnCurve(QPointF position) const;

  void draw();
  void showView(DoublePoint origin);
  void zoomCurveView(bool zoomsOut, QPointF position);
  bool insertPointAt(QPointF position);
  void deletePoint(int index);
  void dragPoint(QPointF levels, Qt::KeyboardModifiers modifiers);

  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

  Content content_;
  std::array<std::vector<std::uint16_t>, 4> tables_;
  int zoom_ = 1;
  DoublePoint origin_;                 ///< the place in the lower left corner
  std::optional<DoublePoint> panned_;  ///< the place that the pointer holds
  FilmCurveSet atPress_;
  int dragged_ = 0;  ///< 0, which is no inner point, outside a drag
};
