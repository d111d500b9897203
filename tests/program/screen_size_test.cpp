#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QFileDialog>
#include <QProcess>
#include <QScreen>
#include <QTest>

#include "tests/program/program_test.h"

namespace {

using ScreenSize = ProgramTest;

/// Qt learns its screens when a process starts, so each start of the program is a process, which runs the
/// test below for the user of this one.
TEST_F(ScreenSize, MayBeSmallerAtEachStart) {
  for (const char* size : {R"("width": 1600, "height": 1000)", R"("width": 1366, "height": 768)",
                           R"("width": 911, "height": 512)"}) {
    const std::string screen =
        put("screen.json", std::string(R"({"screens": [{"name": "screen", )") + size + "}]}");
    QProcess start;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", QString::fromStdString("offscreen:configfile=" + screen));
    start.setProcessEnvironment(environment);
    start.setProcessChannelMode(QProcess::ForwardedChannels);
    start.start(QCoreApplication::applicationFilePath(),
                {"--gtest_also_run_disabled_tests", "--gtest_filter=OneScreen.DISABLED_*"});
    EXPECT_TRUE(start.waitForFinished(-1));
    EXPECT_EQ(start.exitCode(), 0) << size;
  }
}

QAbstractButton* findButton(const QWidget& window, const QString& text) {
  for (auto* button : window.findChildren<QAbstractButton*>())
    if (button->isVisible() && button->text() == text) return button;
  return nullptr;
}

/// It also has to be what lies there.
bool canBeClicked(const QWidget& control) {
  const QPoint middle = control.rect().center();
  const QWidget& window = *control.window();
  return window.childAt(control.mapTo(&window, middle)) == &control &&
         window.screen()->availableGeometry().contains(control.mapToGlobal(middle));
}

TEST(OneScreen, DISABLED_ShowsTheMainWindowWithAllThatIsNeeded) {
  runProgram([] {
    CblDialog* window = waitForMainWindow();
    QAbstractButton* process = nullptr;
    ASSERT_TRUE(waitUntil(
        [&] {
          process = findButton(*window, "Bearbeiten");
          return process && canBeClicked(*process);
        },
        std::chrono::seconds(10)));
    EXPECT_TRUE(
        look([&] { return window->screen()->availableGeometry().contains(window->frameGeometry()); }));
    for (const auto& [command, text] : {std::pair(command::jobManager, "Starten"),
                                        {command::filterDialog, "OK"},
                                        {command::lightTable, "Zum Hauptfenster"}}) {
      const auto opened = windowOpenedBy([=, id = command] { window->sendCommand(id); });
      const auto isInSight = [&, title = text] {
        const QAbstractButton* button = findButton(*opened, title);
        return button && button->width() >= button->sizeHint().width() && canBeClicked(*button);
      };
      EXPECT_TRUE(waitUntil(isInSight, std::chrono::seconds(10))) << text;
      act([=] { static_cast<CblDialog*>(opened.data())->sendCommand(closeWindowCommand); });
      ASSERT_TRUE(waitUntil([&] { return window->isVisible() && (!opened || !opened->isVisible()); }));
    }
    act([=] { QTest::mouseClick(process, Qt::LeftButton); });
    EXPECT_TRUE(
        waitForWindow([](QWidget& opened) { return qobject_cast<QFileDialog*>(&opened) != nullptr; }));
  });
}

}  // namespace
