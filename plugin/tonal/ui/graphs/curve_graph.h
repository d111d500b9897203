#pragma once

#include <QColor>
#include <optional>
#include <vector>

#include "tonal/ui/graphs/graph_widget.h"

/// Tone curves on a grid, with handles to drag. It only shows what it is given and tells what the mouse does;
/// the owner decides where a handle goes. All places are levels from 0 to 255: x the input, y the output.
class CurveGraph : public GraphWidget {
  Q_OBJECT
 public:
  struct Curve {
    std::vector<double> outputs;  ///< at even distances from input 0 to 255
    QColor color;
    bool isQuiet = false;  ///< only there for comparison
  };
  struct Handle {
    QPointF place;
    bool isFilled = true;
  };
  /// A measured colour on its curve.
  struct Mark {
    QPointF place;
    QColor color;
  };

  explicit CurveGraph(QSize size = {280, 240});

  /// Later ones lie on top.
  void setCurves(std::vector<Curve> curves);
  void setHandles(std::vector<Handle> handles);
  void setMarks(std::vector<Mark> marks);
  /// Both axes run from light to dark, so that the graph reads as ink coverage.
  void setReversed(bool isReversed);

  const std::vector<Curve>& curves() const { return curves_; }
  const std::vector<Handle>& handles() const { return handles_; }
  /// Tells where these levels lie in the widget.
  QPointF toWidget(QPointF levels) const;

 signals:
  /// Ctrl with Shift arrives as Alt.
  void handlePressed(int handle, Qt::KeyboardModifiers modifiers);
  /// `place` is where the pointer would take the handle; it may lie outside the graph.
  void handleDragged(QPointF place, Qt::KeyboardModifiers modifiers);
  void handleReleased();
  /// Escape in a drag; `handleReleased` does not follow.
  void dragCancelled();

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QRectF plot() const override;
  QPointF toLevels(QPointF position) const;

  std::optional<int> handleAt(QPointF position) const override;
  void pressHandle(int handle, const QMouseEvent& event) override;
  void dragHandle(int handle, const QMouseEvent& event) override;
  void releaseHandle() override { emit handleReleased(); }

  void drawBackdrop(QPainter& painter) const override;
  void drawForeground(QPainter& painter) const override;
  void drawGuides(QPainter& painter, QPointF held) const;
  void drawCurve(QPainter& painter, const Curve& curve) const;
  void drawHandle(QPainter& painter, int index) const;

  std::vector<Curve> curves_;
  std::vector<Handle> handles_;
  std::vector<Mark> marks_;
  bool isReversed_ = false;
  QPointF grip_;  ///< in a drag: the levels from the pointer to its handle
};
