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

/// X11's window managers choose another place when the window is shown again, unless it has been given one.
static void hideInPlace(QWidget& window) {
  QWindow* frame = window.windowHandle();
  // While the program starts, the window hasn't been placed yet.
  const bool isPlaced = QGuiApplication::platformName() == "xcb" && frame && frame->isExposed() &&
                        !window.isMaximized() && !window.isFullScreen();
  window.hide();
  if (isPlaced) frame->setGeometry(frame->geometry());  // QWidget::move() does nothing for the same place.
}

HiddenWindows::HiddenWindows(std::initializer_list<const QWidget*> except) {
  for (QWidget* window : QApplication::topLevelWidgets()) {
    if (!window->isVisible() || std::ranges::find(except, window) != except.end()) continue;
    hideInPlace(*window);
    windows_.emplace_back(window);
  }
}

HiddenWindows::~HiddenWindows() {
  for (const QPointer<QWidget>& window : windows_) {
    if (window) window->show();
  }
}
