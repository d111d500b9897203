#pragma once

#include <QWidget>
#include <optional>
#include <string>
#include <vector>

#include "imaging/bitmap.h"

/// What the fixed pipette shows of one measuring point.
struct PipetteReadout {
  struct Column {
    RgbColor color;  ///< as the monitor must get it
    std::vector<int> values;
    bool operator==(const Column&) const = default;
  };

  int number = 1;
  bool isActive = false;
  std::string space{};
  std::vector<std::string> labels{};
  /// Before the corrections, at the opening of the dialog if there is one, and now. None for a point that the
  /// preview doesn't show.
  std::vector<Column> columns{};
  std::optional<RgbColor> printedInstead{};  ///< of the last colour, when it can't be printed

  bool operator==(const PipetteReadout&) const = default;
};

class PipettePanel : public QWidget {
  Q_OBJECT
 public:
  PipettePanel();

  const PipetteReadout& readout() const { return readout_; }
  void setReadout(PipetteReadout readout);
  QRect numberRect() const;

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 signals:
  void numberClicked();
  void valuesClicked();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;

 private:
  int lineHeight() const { return fontMetrics().height(); }
  void drawHeading(QPainter& painter) const;
  void drawColumn(QPainter& painter, int index) const;

  PipetteReadout readout_;
};
