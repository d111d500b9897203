#include "widgets/windows/place_dialog.h"

#include <QEvent>
#include <QWidget>

namespace {

constexpr Point neverMoved{10, 10};

/// Remembers each place that the window is moved to.
class PositionWatcher : public QObject {
 public:
  PositionWatcher(QWidget& window, int position) : QObject(&window), window_(window), position_(position) {
    window.installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    // A window manager moves a new window by about its border.
    constexpr int smallestMove = 48;
    if (event->type() == QEvent::Show) start_ = window_.pos();
    if (event->type() == QEvent::Move && window_.isVisible()) {
      wasMoved_ = wasMoved_ || (window_.pos() - start_).manhattanLength() > smallestMove;
      if (!wasMoved_) return false;
      dialogPositions()[position_] = {window_.x(), window_.y()};
    }
    // The corner of a maximised window is no place that the user has chosen.
    if (event->type() == QEvent::Hide && window_.isMaximized()) dialogPositions()[position_] = remembered_;
    return false;
  }

 private:
  QWidget& window_;
  int position_;
  QPoint start_;
  Point remembered_ = dialogPositions()[position_];
  bool wasMoved_ = false;
};

}  // namespace

DialogPositions& dialogPositions() {
  static DialogPositions positions = [] {
    DialogPositions start;
    start.fill(neverMoved);
    return start;
  }();
  return positions;
}

void placeDialogAtSavedPosition(QWidget& dialog, int position) {
  Point place = dialogPositions().at(position);
  // Otherwise it opens over its owner.
  if (place != neverMoved || !dialog.parentWidget()) dialog.move(place.x, place.y);
  new PositionWatcher(dialog, position);
}

void placeDialogAtSavedPosition(QWidget& dialog, int position, QPoint usualPlace) {
  if (dialogPositions().at(position) != neverMoved) return placeDialogAtSavedPosition(dialog, position);
  dialog.move(usualPlace);
  new PositionWatcher(dialog, position);
}
