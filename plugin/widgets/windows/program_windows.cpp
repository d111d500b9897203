#include "widgets/windows/program_windows.h"

#include <QApplication>
#include <QWindow>
#include <algorithm>

static QPointer<QWidget> mainWindow;

QWidget* getOwnerWindow() {
  return mainWindow;
}
void setMainWindow(QWidget* window) {
  mainWindow = window;
}

/// Otherwise the window manager chooses another place when the window is shown again.
static void keepPlace(const QWidget& window) {
  QWindow* frame = window.windowHandle();
  // While the program starts, the window manager hasn't placed the window yet.
  if (!frame || !frame->isExposed() || window.isMaximized() || window.isFullScreen()) return;
  frame->setGeometry(frame->geometry());  // QWidget::move() does nothing when the place is the same.
}

HiddenWindows::HiddenWindows(std::initializer_list<const QWidget*> except) {
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (!window->isVisible() || std::ranges::find(except, window) != except.end()) continue;
    keepPlace(*window);
    window->hide();
    windows_.emplace_back(window);
  }
}

HiddenWindows::~HiddenWindows() {
  for (const QPointer<QWidget>& window : windows_) {
    if (window) window->show();
  }
}
