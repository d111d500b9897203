#include <QCursor>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <iostream>
#include <thread>

#include "platform/picture_request.h"
#include "tests/program/program_driver.h"
#include "widgets/look.h"

namespace {

using namespace std::chrono_literals;

/// A window that takes longer than this to open is taken for a panel of the window before it.
constexpr auto openingTime = 4s;
constexpr auto paintingTime = 700ms;

void sendTo(QWidget& window, int id) {
  for (auto* page : window.findChildren<QWidget*>()) {
    auto* dialog = dynamic_cast<CblDialog*>(page);
    if (dialog && dialog->findItem(id) && !window.property("isSettled").isValid())
      return dialog->postCommand(id);
  }
  if (auto* dialog = dynamic_cast<CblDialog*>(&window)) dialog->postCommand(id);
}

/// Each command goes to the window that the one before it has opened.
bool takePicture(const QString& path, const QStringList& commands) {
  CblDialog* mainWindow = waitForMainWindow();
  if (!mainWindow) return false;
  std::vector<QPointer<QWidget>> windows{mainWindow};
  for (const QString& command : commands) {
    const auto send = [window = windows.back(), id = command.toInt()] {
      if (window) sendTo(*window, id);
    };
    QPointer<QWidget> opened = windowOpenedBy(send, openingTime);
    std::this_thread::sleep_for(paintingTime);
    if (opened) windows.push_back(opened);
  }
  waitForMainWindow();
  const bool isSaved = look([&] { return windows.back() && windows.back()->grab().save(path); });
  std::cout << path.toStdString() << (windows.size() == 1 ? " (the main window)" : "") << std::endl;

  for (; windows.size() > 1; windows.pop_back()) {
    act([window = windows.back()] {
      if (window) window->close();
    });
    waitUntil([&] { return !windows.back() || !windows.back()->isVisible(); }, openingTime);
  }
  return isSaved;
}

}  // namespace

/// bl-screenshots LIST FOLDER [PICTURE]
int main(int argc, char** argv) {
  QApplication application(argc, argv);
  applyLook(application);
  QCursor::setPos(-1000, -1000);
  // The platform without a screen tells of all that it can't do.
  qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
    if (!text.startsWith("This plugin does not support")) std::cerr << text.toStdString() << std::endl;
  });
  const QStringList arguments = QApplication::arguments();
  QFile list(arguments.value(1));
  const QDir folder(arguments.value(2));
  if (arguments.size() < 3 || !list.open(QFile::ReadOnly) || !folder.mkpath(".")) return 2;

  bool isComplete = true;
  runProgram([&] {
    if (arguments.size() > 3 && waitForMainWindow()) {
      isComplete = sendPictureRequest({QFileInfo(arguments[3]).absoluteFilePath().toStdString()}) ==
                   RequestAnswer::taken;
    }
    for (const QString& line : QString::fromUtf8(list.readAll()).split('\n')) {
      const QStringList words = line.section('#', 0, 0).simplified().split(' ', Qt::SkipEmptyParts);
      if (!words.isEmpty()) isComplete &= takePicture(folder.filePath(words[0] + ".png"), words.mid(1));
    }
  });
  return isComplete ? 0 : 1;
}
