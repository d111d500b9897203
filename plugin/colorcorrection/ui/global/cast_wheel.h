#pragma once

#include <QBasicTimer>
#include <QWidget>
#include <array>

/// The three sliders of the global correction as a point in the colour circle. Holding the button beside the
/// circle steps them towards the colour on that side.
class CastWheel : public QWidget {
  Q_OBJECT
 public:
  CastWheel();

  void setPositions(const std::array<int, 3>& positions);
  const std::array<int, 3>& positions() const { return positions_; }
  QRectF disc() const;

  QSize sizeHint() const override { return {150, 150}; }
  QSize minimumSizeHint() const override { return {120, 120}; }

 signals:
  void edited();
  void released();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

 private:
  double pointedHue() const;
  /// 1 on the rim.
  double pointedSaturation() const;
  void moveTo(const std::array<int, 3>& positions);

  std::array<int, 3> positions_{};
  QPointF pointer_;
  bool isDragging_ = false, isHovered_ = false;
  QBasicTimer stepping_;
};
