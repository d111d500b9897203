#pragma once

#include <QAbstractButton>
#include <optional>

#include "imaging/bitmap.h"

/// Lets the user choose a colour; nothing when the user cancels.
std::optional<RgbColor> askForColor(QWidget* owner, RgbColor color);

void drawColorSwatch(QPainter& painter, const QRect& rect, RgbColor color);

/// A button that is filled with a colour and lets the user choose another. `clicked` comes after the choice.
class CblColorSwatch : public QAbstractButton {
 public:
  explicit CblColorSwatch(RgbColor color = {});

  RgbColor color() const { return color_; }
  void setColor(RgbColor color);

  QSize sizeHint() const override { return {48, 22}; }

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  RgbColor color_;
};
