/*
 * Watches the whole application for a short tap on Ctrl and then shows the notice about changed
 * shortcuts, after which the watcher stops listening. A press starts the timer, other input in
 * between invalidates it, and a release in time leads to `tellOnce`.
 */
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QWidget>

#include "mainwindow/main_workbench.h"
#include "mainwindow/palette/palette_commands.h"
#include "widgets/input/modal_scope.h"
#include "widgets/standard/notices.h"

namespace {

/// Ctrl still goes with other keys and with clicks, and shows things while it is held: only a tap counts.
class ControlTapWatcher : public QObject {
 public:
  explicit ControlTapWatcher(MainWorkbench& workbench) : QObject(&workbench), workbench_(workbench) {
    qApp->installEventFilter(this);
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    const QEvent::Type type = event->type();
    const bool isKey = type == QEvent::KeyPress || type == QEvent::KeyRelease;
    const bool isControl = isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Control;
    if (isControl && type == QEvent::KeyPress) {
      held_.start();
    } else if (isControl && held_.isValid() && !held_.hasExpired(QApplication::doubleClickInterval())) {
      tellOnce();
    } else if (isKey || type == QEvent::MouseButtonPress || type == QEvent::Wheel) {
      held_.invalidate();
    }
    // The event is only observed and goes on to its receiver.
    return false;
  }

  void tellOnce() {
    QWidget* window = workbench_.window();
    // The filter stays installed here, so a later tap can still bring the notice.
    if (!takesInput(*window) || workbench_.commands().isRunning()) return;
    qApp->removeEventFilter(this);
    // The call is queued so that the notice opens after the key event has been handled.
    QMetaObject::invokeMethod(
        this, [window] { showShortcutsChangedNotice(window); }, Qt::QueuedConnection);
  }

  MainWorkbench& workbench_;
  QElapsedTimer held_;
};

}  // namespace

void addChangedKeysNotice(MainWorkbench& workbench) {
  // The workbench is the parent and deletes the watcher.
  new ControlTapWatcher(workbench);
}
