#include "tests/monkey/hands.h"

#include <QApplication>
#include <QTest>
#include <QWheelEvent>

namespace {

/// They are given in milliseconds of the events' own clock, which tells clicks from double clicks.
constexpr int atOnce = 1, afterAWhile = 600;
constexpr int notch = 120;

}  // namespace

Hands::Hands(QWidget& control) : control_(&control), window_(control.window()->windowHandle()) {}

void Hands::add(std::function<void(QWindow&)> event) {
  events_.emplace_back([window = window_, event = std::move(event)] {
    if (window) event(*window);
  });
}

void Hands::call(std::function<void(QWidget&)> action) {
  events_.emplace_back([control = control_, action = std::move(action)] {
    if (control && control->isVisible()) action(*control);
  });
}

void Hands::mouse(QEvent::Type type, Qt::MouseButton button, int delay) {
  events_.emplace_back([=, own = window_, place = place_, held = button_, modifiers = modifiers_] {
    // A release must arrive somewhere, or the button would stay down.
    QWindow* window = own && own->isVisible() ? own.data() : nullptr;
    if (!window && type == QEvent::MouseButtonRelease) window = QGuiApplication::focusWindow();
    if (!window) return;
    qt_handleMouseEvent(window, place, window->mapToGlobal(place), held, button, type, modifiers,
                        QTest::lastMouseTimestamp += delay);
  });
}

void Hands::move(QPoint place) {
  place_ = control_->mapTo(control_->window(), place);
  mouse(QEvent::MouseMove, Qt::NoButton, atOnce);
}

void Hands::press(Qt::MouseButton button) {
  button_ = button;
  mouse(QEvent::MouseButtonPress, button, afterAWhile);
}

void Hands::release() {
  mouse(QEvent::MouseButtonRelease, std::exchange(button_, Qt::NoButton), atOnce);
}

void Hands::click(QPoint place, Qt::MouseButton button) {
  move(place);
  press(button);
  release();
}

void Hands::doubleClick(QPoint place) {
  click(place);
  button_ = Qt::LeftButton;
  mouse(QEvent::MouseButtonPress, button_, atOnce);
  release();
}

void Hands::turnWheel(QPoint place, int notches) {
  move(place);
  add([notches, at = place_, modifiers = modifiers_](QWindow& window) {
    QWheelEvent turn(at, window.mapToGlobal(at), {}, {0, notches * notch}, Qt::NoButton, modifiers,
                     Qt::NoScrollPhase, false);
    if (window.isVisible()) QApplication::sendEvent(&window, &turn);
  });
}

void Hands::hold(Qt::KeyboardModifiers modifiers) {
  for (const auto& [key, modifier] : {std::pair(Qt::Key_Shift, Qt::ShiftModifier),
                                      {Qt::Key_Control, Qt::ControlModifier},
                                      {Qt::Key_Alt, Qt::AltModifier}}) {
    const bool isWanted = modifiers.testFlag(modifier);
    if (isWanted == modifiers_.testFlag(modifier)) continue;
    modifiers_.setFlag(modifier, isWanted);
    isWanted ? keyDown(key) : keyUp(key);
  }
}

void Hands::keyDown(int key, const QString& text) {
  add([=, modifiers = modifiers_](QWindow& window) {
    if (window.isVisible()) qt_handleKeyEvent(&window, QEvent::KeyPress, key, modifiers, text);
  });
}

void Hands::keyUp(int key, const QString& text) {
  events_.emplace_back([=, own = window_, modifiers = modifiers_] {
    if (QWindow* window = own && own->isVisible() ? own.data() : QGuiApplication::focusWindow())
      qt_handleKeyEvent(window, QEvent::KeyRelease, key, modifiers, text);
  });
}

void Hands::key(int key, const QString& text) {
  keyDown(key, text);
  keyUp(key, text);
}

void Hands::type(const QString& text) {
  for (const QChar character : text) key(character.toUpper().unicode(), character);
}

Hands::Events Hands::finish() {
  hold({});
  return std::move(events_);
}
