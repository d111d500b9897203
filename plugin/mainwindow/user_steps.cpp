#include "mainwindow/user_steps.h"

#include <QAbstractSlider>
#include <QApplication>
#include <QWheelEvent>

UserSteps::UserSteps(std::function<void()> begin) : begin_(std::move(begin)) {
  qApp->installEventFilter(this);
}

void UserSteps::beginIn(QWidget* control) {
  if (!control || typedInto_ != control) begin_();
  typedInto_ = control;
}

bool UserSteps::eventFilter(QObject* watched, QEvent* event) {
  switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: {
      const auto& mouse = static_cast<QMouseEvent&>(*event);
      isDragging_ = mouse.buttons() != mouse.button();
      // A double click is one step, such as two frames that it has deleted. Before its control hears of it,
      // the window sees another press.
      if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType()) beginIn(nullptr);
      isDragging_ = true;
      break;
    }
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
      isDragging_ = static_cast<QMouseEvent*>(event)->buttons() != Qt::NoButton;
      break;
    case QEvent::Drop:
      isDragging_ = false;
      beginIn(nullptr);
      break;
    case QEvent::KeyPress: {
      QWidget* control = QApplication::focusWidget();
      const bool isCommand =
          static_cast<QKeyEvent*>(event)->modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier);
      const bool takesValue =
          control && !isCommand &&
          (control->testAttribute(Qt::WA_InputMethodEnabled) || qobject_cast<QAbstractSlider*>(control));
      beginIn(takesValue ? control : nullptr);
      break;
    }
    case QEvent::Wheel:
      beginIn(QApplication::widgetAt(static_cast<QWheelEvent*>(event)->globalPosition().toPoint()));
      break;
    default:
      break;
  }
  return false;
}
