#pragma once

#include <QAbstractButton>
#include <QPainterPath>

#include "widgets/node.h"

/// A picture in an outline with round corners. Only clicks inside the outline count.
class CblRoundButton : public QAbstractButton {
 public:
  /// `roundness` is the share of width and height that a corner's ellipse spans. Exactly 1 stands for square
  /// corners.
  explicit CblRoundButton(double roundness, QWidget* parent = nullptr);

 protected:
  void paintEvent(QPaintEvent* event) override;
  bool hitButton(const QPoint& place) const override;
  /// It counts as one click, or the second would remove the next entry of a list, too.
  void mouseDoubleClickEvent(QMouseEvent*) override {}

 private:
  QPainterPath shape() const;

  double roundness_;
};

Node roundButton(int id, const Art& art, double roundness, int side = 30);
