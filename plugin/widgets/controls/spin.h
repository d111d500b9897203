#pragma once

#include <QAbstractSlider>

/// Two small arrows that step a value up and down.
class CblSpin : public QAbstractSlider {
 public:
  CblSpin(int minimum, int maximum);
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  SliderAction pressed_ = SliderNoAction;
};
