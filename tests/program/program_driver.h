#pragma once

#include <QApplication>
#include <QPointer>
#include <chrono>
#include <functional>

#include "widgets/dialog.h"

// A person at the real program. The launcher runs the plug-in on the interface thread, and the script, on a
// thread of its own, reads from top to bottom however the dialogs nest.

/// Starts the launcher and waits for its end. What the script leaves open is closed. The script begins at the
/// main window: the light table that opens at the start is left.
void runProgram(const std::function<void()>& script, const std::string& picture = {});

bool isLightTable(const QObject& window);

/// A script asks this when it may have made the program quit.
bool hasProgramEnded();

/// Runs it on the interface thread, without waiting: it may open a dialog.
void act(const std::function<void()>& action);

/// Looks on the interface thread, after all that `act` was given before.
template <class Look>
auto look(Look see) {
  std::invoke_result_t<Look> seen{};
  QMetaObject::invokeMethod(
      qApp, [&] { seen = see(); }, Qt::BlockingQueuedConnection);
  return seen;
}

/// `isDone` is asked on the interface thread. It is false when the time is up.
bool waitUntil(const std::function<bool()>& isDone, std::chrono::seconds limit = std::chrono::seconds(120));

/// Call it on the interface thread.
QWidgetList visibleWindows();

/// Throws when no such window is open and none opens. `isWanted` is asked on the interface thread.
QWidget* waitForWindow(const std::function<bool(QWidget& window)>& isWanted);

/// Types the answer into the file dialog that is open or opens, and waits for its end.
void chooseFile(const std::string& path);

/// Work with a progress window swallows clicks, also before that window is shown.
void waitForEndOfWork();

/// The main window or the light table, once it shows its pictures and has no work left; null when it doesn't
/// come to that.
CblDialog* waitForMainWindow();

/// Does `action`, and gives the window that opens; null when none does in that time.
QPointer<QWidget> windowOpenedBy(const std::function<void()>& action,
                                 std::chrono::seconds limit = std::chrono::seconds(120));
