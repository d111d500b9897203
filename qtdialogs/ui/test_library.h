#pragma once

#include <QApplication>

#include "widgets/dialog.h"

/// The visible window with this title, or null. Tests find the library's windows so, as a user would.
inline CblDialog* findShownWindow(const QString& title) {
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (window->isVisible() && window->windowTitle() == title) return dynamic_cast<CblDialog*>(window);
  }
  return nullptr;
}
