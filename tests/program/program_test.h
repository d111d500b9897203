#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "mainwindow/command_ids.h"
#include "platform/files/test_files.h"
#include "tests/program/program_driver.h"

/// The program's user lives in this folder from now on.
inline void liveIn(const std::string& home) {
  for (const char* name : {"HOME", "XDG_RUNTIME_DIR"}) setenv(name, home.c_str(), 1);
}

/// The base of tests with the real program, for a user who has never started it.
class ProgramTest : public FolderTest {
 protected:
  ProgramTest() { liveIn(folder_.path()); }

  /// Has the current frame written into a file of the test's folder.
  void scanTo(const std::string& name) const {
    waitForEndOfWork();
    waitForMainWindow()->postCommand(command::scan);
    chooseFile(at(name));
    EXPECT_TRUE(waitUntil([&] { return fileExists(at(name)); }));
    waitForEndOfWork();
  }
};
