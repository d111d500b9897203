#include "widgets/windows/program_windows.h"

#include <QApplication>
#include <algorithm>

static QPointer<QWidget> mainWindow;

QWidget* getOwnerWindow() {
  return mainWindow;
}
void setMainWindow(QWidget* window) {
  mainWindow = window;
}

HiddenWindows::HiddenWindows(std::initializer_list<const QWidget*> except) {
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (!window->isVisible() || std::ranges::find(except, window) != except.end()) continue;
    window->hide();
    windows_.emplace_back(window);
  }
}

HiddenWindows::~HiddenWindows() {
  for (const QPointer<QWidget>& window : windows_) {
    if (window) window->show();
  }
}
