#include "platform/ui/window_positions.h"

#include <QEvent>
#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace {

/// Remembers each place that the window is moved to.
class PositionWatcher : public QObject {
 public:
  PositionWatcher(QWidget& window, int position) : QObject(&window), window_(window), position_(position) {
    window.installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Move && window_.isVisible()) {
      windowPositions()[position_] = {window_.x(), window_.y()};
    }
    return false;
  }

 private:
  QWidget& window_;
  int position_;
};

/// Brings a place that no screen shows any more back to the edge of one.
QPoint placeOnScreen(QPoint place) {
  constexpr int margin = 10;
  QScreen* screen = QGuiApplication::screenAt(place);
  if (!screen) screen = QGuiApplication::primaryScreen();
  QRect area = screen->availableGeometry();
  if (place.x() < area.left() || place.x() > area.right()) place.setX(area.left() + margin);
  if (place.y() < area.top() || place.y() > area.bottom()) place.setY(area.top() + margin);
  return place;
}

}  // namespace

WindowPositions& windowPositions() {
  static WindowPositions positions = [] {
    WindowPositions start;
    start.fill({10, 10});
    return start;
  }();
  return positions;
}

void placeDialogAtSavedPosition(QWidget& window, int position) {
  if (position == centredPosition) {
    window.adjustSize();
    QRect place({}, window.size());
    place.moveCenter(window.screen()->availableGeometry().center());
    window.move(place.topLeft());
    return;
  }
  Point place = windowPositions().at(position);
  window.move(placeOnScreen({place.x, place.y}));
  new PositionWatcher(window, position);
}
