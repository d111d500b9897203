#pragma once

#include <QColor>
#include <QPixmap>
#include <QWidget>
#include <optional>
#include <vector>

/// Tone curves on a grid, with handles to drag. It only shows what it is given and tells what the mouse does;
/// the owner decides where a handle goes. All places are levels from 0 to 255: x the input, y the output.
class CurveGraph : public QWidget {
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

  /// `size` is what it asks for; it takes whatever room there is.
  explicit CurveGraph(QSize size = {280, 240});

  /// Later ones lie on top.
  void setCurves(std::vector<Curve> curves);
  void setHandles(std::vector<Handle> handles);
  void setMarks(std::vector<Mark> marks);
  /// Both axes run from light to dark, so that the graph reads as ink coverage.
  void setReversed(bool isReversed);

  const std::vector<Curve>& curves() const { return curves_; }
  const std::vector<Handle>& handles() const { return handles_; }
  /// Where these levels lie in the widget.
  QPointF toWidget(QPointF levels) const;

  QSize sizeHint() const override { return size_; }
  QSize minimumSizeHint() const override { return size_ * 0.6; }

 signals:
  /// Ctrl with Shift arrives as Alt.
  void handlePressed(int handle, Qt::KeyboardModifiers modifiers);
  /// `place` is where the pointer would take the handle; it may lie outside the graph.
  void handleDragged(QPointF place, Qt::KeyboardModifiers modifiers);
  void handleReleased();
  /// Escape in a drag; `handleReleased` does not follow.
  void dragCancelled();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void leaveEvent(QEvent* event) override;

 private:
  QRectF plot() const;
  QPointF toLevels(QPointF position) const;
  std::optional<int> handleAt(QPointF position) const;
  void hover(std::optional<int> handle);
  void drawBackdrop();
  void drawGuides(QPainter& painter, QPointF held) const;
  void drawCurve(QPainter& painter, const Curve& curve) const;
  void drawHandle(QPainter& painter, int index) const;

  QSize size_;
  std::vector<Curve> curves_;
  std::vector<Handle> handles_;
  std::vector<Mark> marks_;
  bool isReversed_ = false;
  QPixmap backdrop_;  ///< grid and ramps, which stay while curves move
  std::optional<int> hovered_;
  std::optional<QPointF> grip_;  ///< in a drag: the levels from the pointer to its handle
};
