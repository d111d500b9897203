#pragma once

#include <QWidget>
#include <array>

/// The shares of red, green and blue in the grey, side by side, with two borders to drag. The arrow keys step
/// the border that was touched last, and the space bar goes to the other.
class WeightsBar : public QWidget {
  Q_OBJECT
 public:
  WeightsBar();

  void setWeights(const std::array<double, 3>& weights);
  const std::array<double, 3>& weights() const { return weights_; }
  /// The share that has a frame in the accent colour; -1 for none.
  void setMarked(int channel);

  QSize sizeHint() const override { return {306, 44}; }

 signals:
  void edited();
  void released();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QRectF bar() const { return QRectF(rect()).adjusted(2, 6, -2, -6); }
  /// The place runs from 0 to 1.
  double placeOfBorder(int border) const { return border == 0 ? weights_[0] : 1 - weights_[2]; }
  double placeOf(const QMouseEvent& event) const;
  void moveBorder(double place);

  std::array<double, 3> weights_{};
  int border_ = 0, marked_ = -1;
};
