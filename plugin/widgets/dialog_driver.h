#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QTest>
#include <QTimer>
#include <functional>
#include <stdexcept>
#include <string>
#include <type_traits>

#include "widgets/dialog.h"

// For tests: what a person does with a dialog.

/// Near the left edge, where a check box has its box.
inline void click(const CblDialog& dialog, int id) {
  auto* control = item<QWidget>(dialog, id);
  QTest::mouseClick(control, Qt::LeftButton, {}, {8, control->height() / 2});
}

/// Qt's own double click is no more than the second press.
inline void doubleClick(QWidget* control, QPoint place = {}) {
  QTest::mouseClick(control, Qt::LeftButton, {}, place);
  QTest::mouseDClick(control, Qt::LeftButton, {}, place);
  QTest::mouseRelease(control, Qt::LeftButton, {}, place);
}

/// For the buttons of alerts, whose places depend on what they do.
inline void clickText(const CblDialog& dialog, const QString& text) {
  for (auto* button : dialog.findChildren<QAbstractButton*>())
    if (button->text() == text) return button->click();
  throw std::logic_error("no button says " + text.toStdString());
}

/// Replaces what the field holds, character by character.
inline void typeText(const CblDialog& dialog, int id, const std::string& text) {
  auto* field = item<QWidget>(dialog, id);
  field->setFocus();
  QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
  for (QChar character : QString::fromStdString(text)) {
    QTest::sendKeyEvent(QTest::Click, field, Qt::Key_unknown, QString(character), Qt::NoModifier);
  }
}

/// Calls `act` with the next dialog that opens. Call it before what opens the dialog and waits for its end:
///
///     whenDialogOpens([](CblDialog& dialog) { click(dialog, 1); });
///     EXPECT_EQ(showAlertDialog(nullptr, AlertIcon::question, "Weiter?"), Answer::ok);
///
/// For one of another class: `whenDialogOpens<QFileDialog>(...)`.
template <class Dialog = CblDialog>
void whenDialogOpens(std::type_identity_t<std::function<void(Dialog& dialog)>> act) {
  auto visibleWindows = [] {
    QWidgetList windows;
    for (QWidget* window : QApplication::topLevelWidgets()) {
      if (window->isVisible()) windows.append(window);
    }
    return windows;
  };
  auto* timer = new QTimer(qApp);
  QObject::connect(timer, &QTimer::timeout, [=, openBefore = visibleWindows()] {
    for (QWidget* window : visibleWindows()) {
      auto* dialog = dynamic_cast<Dialog*>(window);
      if (!dialog || openBefore.contains(window)) continue;
      timer->stop();
      timer->deleteLater();
      return act(*dialog);
    }
  });
  timer->start(5);
}

/// The same for one that has this item: it passes over the progress window.
inline void whenItemAppears(int id, const std::function<void(CblDialog&)>& act) {
  whenDialogOpens([=](CblDialog& dialog) { dialog.findItem(id) ? act(dialog) : whenItemAppears(id, act); });
}
/// An alert has it.
constexpr int alertAnswer = 1399;
