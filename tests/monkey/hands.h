#pragma once

#include <QPointer>
#include <QWidget>
#include <QWindow>
#include <functional>
#include <vector>

/// Collects the events of one gesture. They enter where those of the window system do, so that focus, popups
/// and modal dialogs treat them like a person's. Each is sent by itself, because each may open a dialog.
class Hands {
 public:
  using Events = std::vector<std::function<void()>>;

  /// Places are those of `control`.
  explicit Hands(QWidget& control);

  void move(QPoint place);
  void press(Qt::MouseButton button = Qt::LeftButton);
  void release();
  void click(QPoint place, Qt::MouseButton button = Qt::LeftButton);
  void doubleClick(QPoint place);
  void turnWheel(QPoint place, int notches);

  /// The keys are held for all that follows.
  void hold(Qt::KeyboardModifiers modifiers);
  void keyDown(int key, const QString& text = {});
  void keyUp(int key, const QString& text = {});
  void key(int key, const QString& text = {});
  void type(const QString& text);

  /// What takes no event, or would take too many. Not called when the control is gone.
  void call(std::function<void(QWidget& control)> action);

  /// All keys are released at the end.
  Events finish();

 private:
  void mouse(QEvent::Type type, Qt::MouseButton button, int delay);
  void add(std::function<void(QWindow& window)> event);

  QPointer<QWidget> control_;
  QPointer<QWindow> window_;
  QPoint place_;  ///< in the window
  Qt::MouseButton button_ = Qt::NoButton;
  Qt::KeyboardModifiers modifiers_;
  Events events_;
};
