#pragma once

#include <QDateTime>
#include <QLocale>
#include <QPainter>
#include <functional>

/// Sheets are laid out in these units, whatever the screen and the printer have.
constexpr double sheetUnitsPerInch = 96;

/// Paints one page with plain device colours; `area` is what the margins leave of the paper.
using Sheet = std::function<void(QPainter& painter, const QRect& area)>;

inline void setSheetFont(QPainter& painter, double points) {
  QFont font = painter.font();
  font.setPixelSize(qRound(points * sheetUnitsPerInch / 72));
  painter.setFont(font);
}

/// Leaves a hundredth free on every side.
inline QRect insetSheetArea(const QRect& area) {
  return {area.left() + area.width() / 100, area.top() + area.height() / 100, int(area.width() * 0.98),
          int(area.height() * 0.98)};
}

inline QString dateAndTimeText() {
  const QDateTime now = QDateTime::currentDateTime();
  return QLocale::system().toString(now.date()) + " " + QLocale::system().toString(now.time());
}
