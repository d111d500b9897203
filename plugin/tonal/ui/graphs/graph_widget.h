#pragma once

#include <QPixmap>
#include <QWidget>
#include <optional>

/// What curves and histograms share: they take whatever room there is, keep a backdrop that is dear to draw,
/// and have numbered handles that show when the pointer is over them and can be dragged.
class GraphWidget : public QWidget {
 public:
  QSize sizeHint() const override { return size_; }
  QSize minimumSizeHint() const override { return size_ * 0.6; }

 protected:
  /// `size` is what it asks for.
  GraphWidget(QSize size, Qt::CursorShape handleCursor);

  virtual QRectF plot() const = 0;
  /// What stays while handles move.
  virtual void drawBackdrop(QPainter& painter) const = 0;
  virtual void drawForeground(QPainter& painter) const = 0;
  void renewBackdrop();

  virtual std::optional<int> handleAt(QPointF position) const = 0;
  virtual void pressHandle(int handle, const QMouseEvent& event) = 0;
  virtual void dragHandle(int handle, const QMouseEvent& event) = 0;
  virtual void releaseHandle() = 0;

  /// In a drag, this is the handle that is held.
  std::optional<int> hovered() const { return hovered_; }
  bool isDragging() const { return isDragging_; }
  /// Ends a drag without `releaseHandle`.
  void letGo();

  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;

 private:
  void hover(std::optional<int> handle);

  QSize size_;
  Qt::CursorShape handleCursor_;
  QPixmap backdrop_;
  std::optional<int> hovered_;
  bool isDragging_ = false;
};
