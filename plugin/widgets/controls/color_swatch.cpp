/*
 * Shows a colour as a filled rectangle and lets the user pick another through Qt's colour dialog.
 * A click hands the stored colour to the dialog and stores the answer; a cancelled dialog changes
 * nothing.
 */
#include "widgets/controls/color_swatch.h"

#include <QColorDialog>
#include <QPainter>

std::optional<RgbColor> askForColor(QWidget* owner, RgbColor color) {
  QColor chosen = QColorDialog::getColor(QColor(color.red, color.green, color.blue), owner);
  if (!chosen.isValid()) return {};
  return RgbColor{static_cast<std::uint8_t>(chosen.red()), static_cast<std::uint8_t>(chosen.green()),
                  static_cast<std::uint8_t>(chosen.blue())};
}

void drawColorSwatch(QPainter& painter, const QRect& rect, RgbColor color) {
  painter.fillRect(rect, QColor(color.red, color.green, color.blue));
}

CblColorSwatch::CblColorSwatch(RgbColor color) : color_(color) {
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  setFocusPolicy(Qt::StrongFocus);
  // Connected in the constructor, this slot runs before those that others connect to `clicked`, so
  // they already read the new colour.
  connect(this, &QAbstractButton::clicked, this, [this] {
    if (auto chosen = askForColor(window(), color_)) setColor(*chosen);
  });
}

void CblColorSwatch::setColor(RgbColor color) {
  color_ = color;
  update();
}

void CblColorSwatch::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  // drawRect with a pen one pixel wide covers one pixel more than the rectangle's size, so the
  // frame is one smaller to keep its right and bottom lines inside the widget.
  QRect frame = rect().adjusted(0, 0, -1, -1);
  drawColorSwatch(painter, frame, color_);
  painter.setPen(palette().color(hasFocus() ? QPalette::Highlight : QPalette::Mid));
  painter.drawRect(frame);
}
