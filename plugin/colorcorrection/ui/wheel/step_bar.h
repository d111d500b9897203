#pragma once

#include <QBasicTimer>
#include <QWidget>
#include <vector>

#include "colorcorrection/sector_grid.h"

/// An upright ramp that steps a value for as long as it is held: by -1 on its upper half, by 1 on its lower,
/// ten times as far with Shift. The up and down keys do the same.
class StepBar : public QWidget {
  Q_OBJECT
 public:
  /// It shows what `change` does to the colours of a hue, given in degrees.
  StepBar(SectorChange change, int hue);

  void setHue(int hue);
  /// A marked one has a frame in the accent colour.
  void setMarked(bool isMarked);
  bool isMarked() const { return isMarked_; }
  /// Gives the step of the command which has just come.
  int step() const { return step_; }

  QSize sizeHint() const override { return {24, 130}; }
  QSize minimumSizeHint() const override { return {20, 80}; }

 signals:
  void edited();
  void released();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

 private:
  /// -1, 1, or 0 outside.
  int halfAt(QPointF place) const;
  std::vector<QColor> ramp() const;
  void beginStep(int half, Qt::KeyboardModifiers modifiers);

  SectorChange change_;
  int hue_;
  bool isMarked_ = false;
  int step_ = 0, hovered_ = 0;
  QBasicTimer repeat_;
};
