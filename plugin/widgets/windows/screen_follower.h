#pragma once

#include <QObject>
#include <QSize>

class QScreen;
class QWidget;

/// The largest size that leaves room for the frame which the desktop draws.
QSize roomForWindow(const QScreen& screen);

/// The one place that decides where a window may stand: it is shrunk and moved so that its screen shows it
/// whole. One that has no place yet stands over its owner, or else where the desktop puts it.
void bringOntoScreen(QWidget& window);
/// For a visible window that was shown or has grown just now.
void bringOntoScreenSoon(QWidget& window);

/// Does that as long as the window is shown: its screen can become smaller, or the window come to another.
class ScreenFollower : public QObject {
 public:
  /// It belongs to the window.
  explicit ScreenFollower(QWidget& window);

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void followScreen();

  QWidget& window_;
  QMetaObject::Connection area_;
};
