#include <gtest/gtest.h>

#include <QDialog>
#include <QMessageBox>

#include "platform/files/test_files.h"
#include "tests/program/program_driver.h"

namespace {

using ProgramEnd = FolderTest;

TEST_F(ProgramEnd, ComesWithAChangedJobAndAQuestionOfTheSystemOpen) {
  constexpr int jobManager = 40019, addFrame = 1007;
  runProgram([&] {
    CblDialog* window = waitForMainWindow();
    auto* jobs = static_cast<CblDialog*>(windowOpenedBy([=] { window->sendCommand(jobManager); }).data());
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
