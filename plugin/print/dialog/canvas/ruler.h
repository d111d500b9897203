#pragma once

#include <QWidget>
#include <optional>

#include "print/layout/layout.h"

/// A ruler along the top or the side of the page, with a mark where the pointer is.
class CblRuler : public QWidget {
 public:
  static constexpr int thickness = 18;

  CblRuler(Qt::Orientation orientation, QWidget* owner);

  /// `start` is the place on the sheet where the ruler begins, and `scale` the points of one millimetre.
  void setView(double start, double scale, EblMeasureUnit unit);
  void setMarker(std::optional<double> millimeters);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  int pointOf(double millimeters) const;
  void updateMarker();

  Qt::Orientation orientation_;
  double start_ = 0, scale_ = 1;
  EblMeasureUnit unit_ = EblMeasureUnit::centimeter;
  std::optional<double> marker_;
};
