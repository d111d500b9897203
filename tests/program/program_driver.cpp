#include "tests/program/program_driver.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>
#include <algorithm>
#include <atomic>
#include <random>
#include <stdexcept>
#include <thread>

#include "launcher/ui/launcher_dialog.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"

namespace {

using namespace std::chrono_literals;

std::atomic<bool> isRunning = false;

/// Presses Ctrl+W in the first light table that is shown.
class LightTableLeaver : public QObject {
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::Show || !isLightTable(*watched)) return false;
    static_cast<CblDialog*>(watched)->postCommand(closeWindowCommand);
    qApp->removeEventFilter(this);
    return false;
  }
};

bool isProgressWindow(const QWidget* window) {
  constexpr int progressBar = 1116;
  const auto* dialog = dynamic_cast<const CblDialog*>(window);
  return dialog && qobject_cast<QProgressBar*>(dialog->findItem(progressBar));
}

/// Questions are answered by chance, because some let the program end only with "Ja" and others only with
/// "Nein". It is false when no question is open.
bool answerQuestion(std::minstd_rand& chance) {
  constexpr int alertAnswer = 1399, alertMessage = 1400;
  for (QWidget* window : visibleWindows()) {
    const auto* dialog = dynamic_cast<CblDialog*>(window);
    if (!dialog || !dialog->findItem(alertMessage)) continue;
    if (!qobject_cast<QPushButton*>(dialog->findItem(alertAnswer))) continue;
    const QList<QPushButton*> answers = window->findChildren<QPushButton*>();
    QMetaObject::invokeMethod(answers[qsizetype(chance()) % answers.size()], &QPushButton::click,
                              Qt::QueuedConnection);
    return true;
  }
  return false;
}

/// Closing a question cancels it, so the questions are answered once closing alone has not been enough.
void endProgram() {
  const auto closeWindows = [] {
    // A person can reach no other window while one of Qt's own dialogs is open.
    QWidget* modal = QApplication::activeModalWidget();
    for (QWidget* window : modal ? QWidgetList{modal} : visibleWindows())
      QMetaObject::invokeMethod(window, &QWidget::close, Qt::QueuedConnection);
    return hasProgramEnded();
  };
  if (waitUntil(closeWindows, 2s)) return;
  std::minstd_rand chance;
  waitUntil([&] { return !answerQuestion(chance) && closeWindows(); });
}

}  // namespace

bool isLightTable(const QObject& window) {
  return window.inherits("LightTableWindow");
}

QWidgetList visibleWindows() {
  QWidgetList windows = QApplication::topLevelWidgets();
  windows.removeIf(
      [](const QWidget* window) { return !window->isVisible() || window->windowType() == Qt::ToolTip; });
  return windows;
}

void runProgram(const std::function<void()>& script, const std::string& picture) {
  QApplication::setQuitOnLastWindowClosed(false);
  LightTableLeaver leaver;
  if (picture.empty()) qApp->installEventFilter(&leaver);
  isRunning = true;
  std::atomic<bool> hasScriptEnded = false;
  std::jthread person([&] {
    script();
    endProgram();
    hasScriptEnded = true;
  });
  LauncherStore store(joinPath(getAppDataFolder(), "BL Launcher.prf"));
  LauncherDialog(store, getModuleFolder()).run(picture);
  isRunning = false;
  while (!hasScriptEnded) {
    QApplication::processEvents();
    std::this_thread::sleep_for(5ms);
  }
}

bool hasProgramEnded() {
  return !isRunning;
}

void act(const std::function<void()>& action) {
  QMetaObject::invokeMethod(qApp, action, Qt::QueuedConnection);
}

bool waitUntil(const std::function<bool()>& isDone, std::chrono::seconds limit) {
  const auto end = std::chrono::steady_clock::now() + limit;
  while (!look(isDone)) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(20ms);
  }
  return true;
}

QWidget* waitForWindow(const std::function<bool(QWidget&)>& isWanted) {
  QWidget* found = nullptr;
  const bool hasCome = waitUntil([&] {
    for (QWidget* window : visibleWindows()) found = isWanted(*window) ? window : found;
    return found != nullptr;
  });
  if (!hasCome) throw std::logic_error("the window doesn't open");
  return found;
}

void chooseFile(const std::string& path) {
  const QPointer<QWidget> chooser =
      waitForWindow([](QWidget& window) { return qobject_cast<QFileDialog*>(&window) != nullptr; });
  act([=] {
    auto* name = chooser->findChild<QLineEdit*>("fileNameEdit");
    QTest::keyClick(name, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(name, QString::fromStdString(path));
    QTest::keyClick(name, Qt::Key_Return);
  });
  waitUntil([&] { return !chooser || !chooser->isVisible(); });
}

void waitForEndOfWork() {
  waitUntil([] { return std::ranges::none_of(QApplication::topLevelWidgets(), isProgressWindow); });
}

CblDialog* waitForMainWindow() {
  CblDialog* found = nullptr;
  waitUntil([&] {
    for (QWidget* window : visibleWindows()) {
      if (window->property("isSettled").toBool()) found = static_cast<CblDialog*>(window);
    }
    return found != nullptr;
  });
  return found;
}

QPointer<QWidget> windowOpenedBy(const std::function<void()>& action, std::chrono::seconds limit) {
  const QWidgetList before = look(visibleWindows);
  act(action);
  QPointer<QWidget> opened;
  waitUntil(
      [&] {
        for (QWidget* window : visibleWindows()) {
          if (!before.contains(window)) opened = window;
        }
        return !opened.isNull();
      },
      limit);
  return opened;
}
