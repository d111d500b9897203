#include "widgets/wayland.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>
#include <optional>

namespace {

class PopupKeeper : public QObject {
 public:
  explicit PopupKeeper(QApplication& application) : QObject(&application) {
    application.installEventFilter(this);
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    auto* popup = event->type() == QEvent::Show ? qobject_cast<QWidget*>(watched) : nullptr;
    if (!popup || popup->windowType() != Qt::Popup || !popup->parentWidget()) return false;
    const QWidget& owner = *popup->parentWidget()->window();
    const int overhang = popup->geometry().bottom() - owner.geometry().bottom();
    if (owner.windowType() != Qt::Popup && overhang > 0 && popup->height() <= owner.height())
      popup->move(popup->x(), popup->y() - overhang);
    return false;
  }
};

/// A list closes as soon as Qt asks whether a key is a shortcut; the press itself comes after that.
class ClosingKeyCatcher : public QObject {
 public:
  explicit ClosingKeyCatcher(QObject& owner) : QObject(&owner) { qApp->installEventFilter(this); }

  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress) return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    const Stroke stroke{key.key(), key.timestamp()};
    if (!QApplication::activePopupWidget()) return stroke == lastInPopup_;
    lastInPopup_ = stroke;
    return false;
  }

 private:
  using Stroke = std::pair<int, quint64>;
  std::optional<Stroke> lastInPopup_;
};

}  // namespace

bool knowsWindowPlaces() {
  return !QApplication::platformName().startsWith("wayland");
}

void keepPopupsInsideWindows(QApplication& application) {
  new PopupKeeper(application);
}

void keepClosingKeysInPopups(QObject& owner) {
  new ClosingKeyCatcher(owner);
}
