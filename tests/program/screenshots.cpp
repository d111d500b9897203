#include <QCursor>
#include <QDir>
#include <QFileInfo>
#include <iostream>
#include <thread>

#include "platform/picture_request.h"
#include "tests/program/program_driver.h"
#include "tests/program/window_tour.h"
#include "widgets/look/look.h"

namespace {

using namespace std::chrono_literals;

constexpr auto paintingTime = 1s;

bool takePicture(const QString& path, const QStringList& steps) {
  bool isSaved = false;
  visitWindow(steps, [&](QWidget& window) {
    std::this_thread::sleep_for(paintingTime);
    waitForMainWindow();
    isSaved = look([&] { return window.grab().save(path); });
  });
  std::cout << path.toStdString() << (isSaved ? "" : " is missing") << std::endl;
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
  const std::vector<WayToWindow> ways = readWaysToWindows(arguments.value(1));
  const QDir folder(arguments.value(2));
  if (arguments.size() < 3 || ways.empty() || !folder.mkpath(".")) return 2;

  bool isComplete = true;
  runProgram([&] {
    if (arguments.size() > 3 && waitForMainWindow()) {
      isComplete = sendPictureRequest({QFileInfo(arguments[3]).absoluteFilePath().toStdString()}) ==
                   RequestAnswer::taken;
    }
    for (const auto& [name, steps] : ways) isComplete &= takePicture(folder.filePath(name + ".png"), steps);
  });
  return isComplete ? 0 : 1;
}
