#include "widgets/modal_scope.h"

#include <QApplication>
#include <QEvent>
#include <QPointer>
#include <algorithm>
#include <vector>

#include "widgets/dialog.h"

/// Sees all input before the windows do. Qt's own modality would leave nothing for `onOutsideInput` to see.
class InputGate : public QObject {
 public:
  static InputGate& instance() {
    static InputGate gate;
    return gate;
  }

  void open(CblDialog* dialog) {
    Level level{dialog, {}};
    for (QWidget* window : QApplication::topLevelWidgets()) {
      if (window->isVisible() && !(dialog && (window == dialog || dialog->isAncestorOf(window)))) {
        level.waiting.emplace_back(window);
      }
    }
    if (levels_.empty()) qApp->installEventFilter(this);
    levels_.push_back(std::move(level));
  }

  void close() {
    levels_.pop_back();
    if (levels_.empty()) qApp->removeEventFilter(this);
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    if (!isInput(event->type()) && event->type() != QEvent::WindowActivate) return false;
    auto* target = qobject_cast<QWidget*>(watched);
    if (!target || !isWaiting(target->window())) return false;
    CblDialog* dialog = levels_.back().dialog;
    if (event->type() == QEvent::WindowActivate) {
      if (dialog && dialog->isVisible())
        QMetaObject::invokeMethod(dialog, &QWidget::activateWindow, Qt::QueuedConnection);
      return false;
    }
    // An accepted override keeps the key from the menus of the waiting window.
    bool isUsed =
        event->type() == QEvent::ShortcutOverride || (dialog && dialog->onOutsideInput(*target, *event));
    event->setAccepted(isUsed);
    return true;
  }

 private:
  struct Level {
    QPointer<CblDialog> dialog;
    std::vector<QPointer<QWidget>> waiting;
  };

  bool isWaiting(const QWidget* window) const {
    return std::ranges::any_of(levels_, [&](const Level& level) {
      return std::ranges::find(level.waiting, window, &QPointer<QWidget>::data) != level.waiting.end();
    });
  }

  static bool isInput(QEvent::Type type) {
    switch (type) {
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonRelease:
      case QEvent::MouseButtonDblClick:
      case QEvent::MouseMove:
      case QEvent::Wheel:
      case QEvent::TabletPress:
      case QEvent::TabletMove:
      case QEvent::TabletRelease:
      case QEvent::TouchBegin:
      case QEvent::ContextMenu:
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
      case QEvent::ShortcutOverride:
      case QEvent::DragEnter:
      case QEvent::Drop:
      case QEvent::Close:
        return true;
      default:
        return false;
    }
  }

  std::vector<Level> levels_;
};

ModalScope::ModalScope(CblDialog* dialog) {
  InputGate::instance().open(dialog);
}
ModalScope::~ModalScope() {
  InputGate::instance().close();
}
