#pragma once

#include <QApplication>
#include <QTemporaryDir>
#include <filesystem>

#include "mainwindow/main_window.h"
#include "mainwindow/palette/control_palette.h"
#include "scan_picture.h"
#include "session/session.h"
#include "widgets/look/look.h"

inline constexpr QSize windowSize(2140, 1220);

inline void startApplication() {
  static int argumentCount = 1;
  static char name[] = "bench";
  static char* arguments[] = {name, nullptr};
  if (!qApp) applyLook(*new QApplication(argumentCount, arguments));
}

/// A user who has never started the program, with two pictures.
class Desk {
 public:
  explicit Desk(void (*writePicture)(const std::string& path) = writeScanPicture) {
    setenv("HOME", qPrintable(home_.path()), 1);
    startApplication();
    writePicture(picture(0));
    std::filesystem::copy_file(picture(0), picture(1));
    session_.emplace(HostFacts{});
    if (!session_->openPicture(picture(0)).isDone()) std::abort();
    window_.emplace(*session_);
    session_->editPreferences([](PreferencesRecord& preferences) { preferences.SaveFile_To_File = true; });
    addControlPalette(workbench());
    window_->resize(windowSize);
    window_->show();
    settle();
  }

  MainWorkbench& workbench() { return window_->workbench(); }
  std::string picture(int number) const {
    return home_.filePath(QString("%1.tif").arg(number)).toStdString();
  }

  /// Waits until all that has been changed is painted.
  void settle() {
    while (!window_->isSettled()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    QApplication::processEvents();
  }

 private:
  QTemporaryDir home_;
  std::optional<Session> session_;
  std::optional<MainWindow> window_;
};
