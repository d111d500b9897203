#include <gtest/gtest.h>

#include <QDialog>
#include <QMessageBox>

#include "tests/program/program_test.h"

namespace {

using ProgramEnd = ProgramTest;

TEST_F(ProgramEnd, ComesWithAChangedJobAndAQuestionOfTheSystemOpen) {
  constexpr int addFrame = 1007;
  runProgram([&] {
    CblDialog* window = waitForMainWindow();
    auto* jobs =
        static_cast<CblDialog*>(windowOpenedBy([=] { window->sendCommand(command::jobManager); }).data());
    act([=] { jobs->sendCommand(addFrame); });
    ASSERT_TRUE(waitUntil([] {
      for (QWidget* each : visibleWindows()) {
        if (each->windowTitle() != "Optionen") continue;
        static_cast<CblDialog*>(each)->sendCommand(okCommand);
        return true;
      }
      return false;
    }));
    QWidget* dialog = windowOpenedBy([=] { QDialog(window).exec(); });
    windowOpenedBy([=] { QMessageBox::question(dialog, "Drucken", "Überschreiben?"); });
  });
}

}  // namespace
