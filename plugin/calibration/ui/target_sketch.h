#pragma once

#include <QWidget>

#include "calibration/it8_reference.h"

/// Shows how the grid has to lie on a target. A click sends its command.
class TargetSketch : public QWidget {
  Q_OBJECT
 public:
  TargetSketch();
  void setKind(TargetKind kind);

 signals:
  void edited();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  TargetKind kind_ = TargetKind::it8;
};
