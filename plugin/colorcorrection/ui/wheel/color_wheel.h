#pragma once

#include <QWidget>

#include "colorcorrection/ui/wheel/wheel_color.h"

/// A colour picker: a field of hue (across) and saturation (up), and a bar of lightness beside it. The arrow
/// keys step in the field, Page Up and Down on the bar.
///
///     control<CblColorWheel>(shadowWheel)
///     item<CblColorWheel>(dialog, shadowWheel)->change().setColor({0.2, 0.3, 0.4});
///     // on its command:
///     RgbDouble chosen = item<CblColorWheel>(dialog, shadowWheel)->getColor();
class CblColorWheel : public QWidget {
  Q_OBJECT
 public:
  /// Lightness is the place on the bar to the power of `exponent`.
  explicit CblColorWheel(double exponent = 1);

  const RgbDouble& getColor() const { return color_.color(); }
  const WheelColor& value() const { return color_; }
  /// Lets colour and zoom be changed; the wheel is painted anew afterwards.
  WheelColor& change();

  QRectF fieldRect() const;
  QRectF barRect() const;
  QSize sizeHint() const override { return {140, 104}; }
  QSize minimumSizeHint() const override { return {96, 72}; }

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

 private:
  enum class Area { none, field, bar };

  Area areaAt(QPointF place) const;
  QPointF fieldMarker() const;
  double barMarker() const;
  /// `position` runs from the foot (0) to the top (1).
  double lightnessAt(double position) const;
  void trackFieldPoint(QPointF place);
  void trackBarPoint(double y);
  void paintField(QPainter& painter) const;
  void paintBar(QPainter& painter) const;

  double exponent_;
  WheelColor color_;
  Area hovered_ = Area::none, held_ = Area::none;
};
