#include <QImage>
#include <QTest>

#include "firstpicture/first_picture.h"
#include "session/session.h"
#include "tests/program/program_test.h"

namespace {

constexpr int qualityList = 1043;

using CompactWindowWay = ProgramTest;

CblDialog* waitForCompactWindow() {
  return static_cast<CblDialog*>(
      waitForWindow([](QWidget& window) { return window.windowTitle().startsWith("Brightlane v"); }));
}

TEST_F(CompactWindowWay, DeliversAtTheChosenResolutionAndEndsTheProgram) {
  ASSERT_TRUE(writeFirstPicture(at("picture.jpg"), 900));  // at 300 dpi
  {
    Session session({});
    ASSERT_TRUE(session.openPicture(at("picture.jpg")).isDone());
    session.editPreferences([](PreferencesRecord& options) { options.Internal_IsInMARLDMode = true; });
    ASSERT_TRUE(session.close().isDone());
  }
  const auto deliver = [&] {
    CblDialog* window = waitForCompactWindow();
    ASSERT_TRUE(waitForMainWindow());  // Before it loads the picture, the buttons are enabled, too.
    ASSERT_TRUE(waitUntil([=] { return window->findItem(command::scan)->isEnabled(); }));
    act([=] {
      QTest::keyClick(window->findItem(qualityList), Qt::Key_Home);
      QTest::mouseClick(window->findItem(command::scan), Qt::LeftButton);
    });
    chooseFile(at("web.jpg"));
    EXPECT_TRUE(waitUntil([&] { return fileExists(at("web.jpg")); }));
    waitForEndOfWork();
    act([=] { window->close(); });
    EXPECT_TRUE(waitUntil(hasProgramEnded));
  };
  runProgram(deliver, at("picture.jpg"));
  EXPECT_EQ(QImage(QString::fromStdString(at("web.jpg"))).size(), QSize(216, 144));
}

}  // namespace
