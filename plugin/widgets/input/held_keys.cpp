#include "widgets/input/held_keys.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <set>

namespace {

constexpr std::pair<Qt::Key, Qt::KeyboardModifier> modifierKeys[] = {{Qt::Key_Shift, Qt::ShiftModifier},
                                                                     {Qt::Key_Control, Qt::ControlModifier},
                                                                     {Qt::Key_Alt, Qt::AltModifier}};

class HeldKeys : public QObject {
  Q_OBJECT
 public:
  static HeldKeys& instance() {
    static HeldKeys keys;
    return keys;
  }

  bool contains(Qt::Key key) const { return keys_.contains(key); }
  bool isJustReleased(const QKeyEvent& press) const {
    return press.timestamp() != 0 && released_ == std::pair(press.key(), press.timestamp());
  }

  bool eventFilter(QObject*, QEvent* event) override {
    switch (event->type()) {
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        if (event->spontaneous()) followKey(*static_cast<QKeyEvent*>(event));
        break;
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonRelease:
      case QEvent::MouseMove:
        if (event->spontaneous()) followModifiers(static_cast<QInputEvent*>(event)->modifiers());
        break;
      case QEvent::ApplicationDeactivate:
        while (!keys_.empty()) set(*keys_.begin(), false);
        break;
      default:
        break;
    }
    return false;
  }

 signals:
  void changed(Qt::Key key, bool isDown);

 private:
  HeldKeys() {
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &HeldKeys::releaseLostModifiers);
    nextLook_.setSingleShot(true);
    nextLook_.callOnTimeout(this, &HeldKeys::releaseLostModifiers);
  }

  void followKey(const QKeyEvent& event) {
    if (event.isAutoRepeat()) return;
    // With Shift held, X11 calls the Alt key Meta.
    auto key = event.key() == Qt::Key_Meta && contains(Qt::Key_Shift) ? Qt::Key_Alt : Qt::Key(event.key());
    set(key, event.type() == QEvent::KeyPress);
    if (event.type() == QEvent::KeyRelease) released_ = {event.key(), event.timestamp()};
  }

  /// They may have gone down or up while another program was active.
  void followModifiers(Qt::KeyboardModifiers modifiers) {
    for (auto [key, modifier] : modifierKeys) set(key, modifiers & modifier);
  }

  /// No window hears of a key that goes up while the desktop closes one, as with Alt+F4.
  void releaseLostModifiers() {
    const Qt::KeyboardModifiers held = QGuiApplication::queryKeyboardModifiers();
    for (auto [key, modifier] : modifierKeys) {
      if (!(held & modifier)) set(key, false);
    }
    const bool isAnyHeld =
        std::ranges::any_of(modifierKeys, [this](const auto& entry) { return contains(entry.first); });
    if (isAnyHeld) nextLook_.start(std::chrono::milliseconds(200));
  }

  void set(Qt::Key key, bool isDown) {
    if (isDown ? keys_.insert(key).second : keys_.erase(key) != 0) emit changed(key, isDown);
  }

  std::set<Qt::Key> keys_;
  std::pair<int, quint64> released_;  ///< the last one, and when
  QTimer nextLook_;
};

}  // namespace

void followHeldKeys() {
  HeldKeys::instance();
}

bool isKeyOrButtonDown(Qt::Key key) {
  return HeldKeys::instance().contains(key);
}

bool isRepeated(const QKeyEvent& press) {
  return press.isAutoRepeat() || HeldKeys::instance().isJustReleased(press);
}

Qt::KeyboardModifiers withAltSubstitute(Qt::KeyboardModifiers modifiers) {
  constexpr Qt::KeyboardModifiers substitute = Qt::ControlModifier | Qt::ShiftModifier;
  return modifiers.testFlags(substitute) ? (modifiers & ~substitute) | Qt::AltModifier : modifiers;
}

Qt::KeyboardModifiers heldModifiers() {
  Qt::KeyboardModifiers modifiers;
  for (auto [key, modifier] : modifierKeys) modifiers.setFlag(modifier, isKeyOrButtonDown(key));
  return withAltSubstitute(modifiers);
}

void watchHeldKeys(QObject& owner, std::function<void(Qt::Key, bool)> changed) {
  QObject::connect(&HeldKeys::instance(), &HeldKeys::changed, &owner, std::move(changed));
}

#include "held_keys.moc"
