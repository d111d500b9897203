/*
 * Drives the program's windows by short text steps, so that a given window can be reached and
 * looked at. readWaysToWindows parses the lists of steps and visitWindow walks one of them: it
 * notes the visible windows, has postStep turn the step into a page, a click, a choice or a
 * command, and goes on from the window that windowAddedTo finds. Events must pass between steps,
 * because clicks and closings are queued and haven't happened when the call returns.
 */
#include "tests/program/window_tour.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QFile>
#include <QTabBar>
#include <algorithm>
#include <limits>

#include "imagefiles/output/image_writer.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/picture_request.h"
#include "tests/program/program_driver.h"

namespace {

/// Some commands are there only while such a picture is open.
bool openScan() {
  const Rows white =
      makeRows({1240, 1754, PixelColor::rgb, 16, 150, 150}, []<class Sample>(ImageView<Sample> band, int) {
        for (int y = 0; y < band.rows; ++y)
          std::ranges::fill(band.row(y), std::numeric_limits<Sample>::max());
      });
  // The file must be complete before its path is sent, so a failed write ends the step without a
  // request.
  const std::string path = joinPath(getAppDataFolder(), "scan.tif");
  Progress progress;
  return runImageWriter(EblSaveType::tiff, *white, {}, {}, path, progress).isDone() &&
         sendPictureRequest({path}) == RequestAnswer::taken;
}

void sendTo(QWidget& window, int id) {
  // A dialog nested in the window comes first if it is visible and holds the item. Otherwise, or
  // once the window has the property isSettled, the command goes to the window itself.
  for (auto* page : window.findChildren<QWidget*>()) {
    auto* dialog = dynamic_cast<CblDialog*>(page);
    if (dialog && dialog->isVisible() && dialog->findItem(id) && !window.property("isSettled").isValid())
      return dialog->postCommand(id);
  }
  if (auto* dialog = dynamic_cast<CblDialog*>(&window)) dialog->postCommand(id);
}

bool postChoice(QWidget& window, int id, const QString& text) {
  for (QWidget* page : QWidgetList{&window} + window.findChildren<QWidget*>()) {
    auto* dialog = dynamic_cast<CblDialog*>(page);
    auto* list = dialog ? qobject_cast<QComboBox*>(dialog->findItem(id)) : nullptr;
    const int entry = list ? list->findText(text, Qt::MatchStartsWith) : -1;
    if (entry < 0) continue;
    act([=] {
      list->setCurrentIndex(entry);
      // setCurrentIndex doesn't emit activated, which Qt keeps for a user's choice, so slots that
      // listen for it need this.
      emit list->activated(entry);
    });
    return true;
  }
  return false;
}

bool showPage(QWidget& window, const QString& title) {
  for (QTabBar* tabs : window.findChildren<QTabBar*>()) {
    for (int tab = 0; tab < tabs->count(); ++tab) {
      if (tabs->tabText(tab) != title) continue;
      tabs->setCurrentIndex(tab);
      return true;
    }
  }
  return false;
}

// The click is queued, so a modal dialog that it opens can't hold up this call. The text must
// match exactly, including any & of a shortcut.
bool pressButton(QWidget& window, const QString& text) {
  for (QAbstractButton* button : window.findChildren<QAbstractButton*>()) {
    if (button->isVisible() && button->text() == text)
      return QMetaObject::invokeMethod(button, &QAbstractButton::click, Qt::QueuedConnection);
  }
  return false;
}

bool postStep(QWidget& window, const QString& step) {
  // "120=Large" gives id 120 and the choice "Large", "120" alone is a command, and "Colors" isn't
  // a number, so it gives 0 and is sought as a tab or button.
  const int id = step.section('=', 0, 0).toInt();
  if (id == 0) return showPage(window, step) || pressButton(window, step);
  if (step.contains('=')) return postChoice(window, id, step.section('=', 1));
  sendTo(window, id);
  return true;
}

/// Those that are waiting, and those that they post.
void letEventsPass() {
  constexpr int turns = 4;
  for (int turn = 0; turn < turns; ++turn) look([] { return true; });
  waitForEndOfWork();
  waitForMainWindow();
}

/// It gives none that the new window has opened in its turn, such as that of its progress.
QWidget* windowAddedTo(const QWidgetList& before) {
  for (QWidget* window : visibleWindows()) {
    // If the main window was there before and a dialog and its progress window are new, the
    // progress window is passed over, because its owner, the dialog, isn't in `before`.
    const QWidget* owner = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    if (!before.contains(window) && (!owner || before.contains(owner))) return window;
  }
  return nullptr;
}

/// It answers false when there is none left.
bool closeWindowsOver(QWidget* mainWindow) {
  QWidgetList windows = visibleWindows();
  windows.removeOne(mainWindow);
  for (QWidget* window : windows) {
    // The light table's close box would end the program.
    if (!isLightTable(*window)) {
      QMetaObject::invokeMethod(window, &QWidget::close, Qt::QueuedConnection);
    } else if (windows.size() == 1) {
      // The light table waits until it is the last one left. With a notice also open, the first
      // call closes the notice and a later one sends this command.
      static_cast<CblDialog*>(window)->postCommand(closeWindowCommand);
    }
  }
  return !windows.isEmpty();
}

}  // namespace

std::vector<WayToWindow> readWaysToWindows(const QString& path) {
  QFile list(path);
  if (!list.open(QFile::ReadOnly)) return {};
  std::vector<WayToWindow> ways;
  for (const QString& line : QString::fromUtf8(list.readAll()).split('\n')) {
    // "zoom 120 130=Fit # note" becomes the name "zoom" with the steps "120" and "130=Fit". Spaces
    // part the steps, so none can contain one.
    const QStringList words = line.section('#', 0, 0).simplified().split(' ', Qt::SkipEmptyParts);
    if (!words.isEmpty()) ways.push_back({words[0], words.mid(1)});
  }
  return ways;
}

void visitWindow(const QStringList& steps, const std::function<void(QWidget&)>& visit) {
  QWidget* mainWindow = waitForMainWindow();
  QPointer<QWidget> window = mainWindow;
  bool isOnTheWay = true;
  for (const QString& step : steps) {
    letEventsPass();
    const QWidgetList before = look(visibleWindows);
    // The QPointer turns null when a step has destroyed its window, and the way then goes on from
    // the main window.
    if (!window) window = mainWindow;
    isOnTheWay =
        isOnTheWay && (step == "SCAN" ? openScan() : look([&] { return window && postStep(*window, step); }));
    letEventsPass();
    if (QWidget* opened = look([&] { return windowAddedTo(before); })) window = opened;
  }
  if (isOnTheWay && window) visit(*window);
  // This also runs after a failed step, so that the next visit doesn't start among leftover
  // windows.
  waitUntil([&] { return !closeWindowsOver(mainWindow); });
  letEventsPass();
  // A notice leads on to its dialog when it is closed.
  waitUntil([&] { return !closeWindowsOver(mainWindow); });
}
