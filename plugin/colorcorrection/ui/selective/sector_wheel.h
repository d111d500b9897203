#pragma once

#include <QWidget>
#include <optional>

#include "colorcorrection/sector_grid.h"

/// The six values of a sector as vectors. One drawn from the centre towards a channel's knob adds that
/// colour, one from the knob towards the centre takes it away.
class SectorWheel : public QWidget {
  Q_OBJECT
 public:
  struct View {
    int hue = 0;                 ///< of the sector, in degrees
    int fullScale = 50;          ///< the value of a vector of full length
    bool linksChannels = false;  ///< a drag sets all six values; Ctrl turns that round
  };

  SectorWheel();

  void setValues(const SectorValues& values, const View& view);
  const SectorValues& values() const { return values_; }

  QPointF centre() const { return QRectF(rect()).center(); }
  QPointF knob(int channel) const;
  /// Tells where the vector of this value ends.
  QPointF handle(int channel, int value) const;

  QSize sizeHint() const override { return {190, 190}; }
  QSize minimumSizeHint() const override { return {180, 180}; }

 signals:
  void edited();
  void released();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void leaveEvent(QEvent* event) override;

 private:
  struct Grip {
    enum class Kind { handle, knob, centre } kind;
    int channel = 0;
    bool operator==(const Grip&) const = default;
  };
  struct Drag {
    Grip grip;
    SectorValues before;
    bool isLinked;
  };

  double radius() const;
  double knobRadius() const;
  double fullLength() const { return radius() - 3 * knobRadius(); }
  std::optional<Grip> gripAt(QPointF place) const;
  int amountAt(QPointF way) const;
  SectorValues draggedValues(QPointF place) const;
  void paintVector(QPainter& painter, int channel) const;

  SectorValues values_{};
  View view_;
  std::optional<Grip> hovered_;
  std::optional<Drag> drag_;
};
