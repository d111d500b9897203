#pragma once

#include <QWidget>

/// A dialog whose changes show on the page opens at the right side of its owner's window, and not over the
/// page.
inline QPoint placeOverPanel(const QWidget& dialog) {
  if (!dialog.parentWidget()) return dialog.pos();
  constexpr QPoint inset(-8, 80);
  const int width = dialog.testAttribute(Qt::WA_Resized) ? dialog.width() : dialog.sizeHint().width();
  return dialog.parentWidget()->window()->geometry().topRight() - QPoint(width, 0) + inset;
}
