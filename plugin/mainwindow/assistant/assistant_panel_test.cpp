/*
 * Drives the assistant panel in a test window by item ids, as a user would by clicks and keys. The
 * cases cover the wait for the frame, a run that stops, the output size dialog and the settings.
 * Dialogs run modally, so what is to happen in one is registered before the command that opens it.
 */
#include "mainwindow/assistant/assistant_panel.h"

#include "mainwindow/assistant/assistant_steps.h"
#include "mainwindow/test_window.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"

namespace {

enum Item { outputWidth = 1257, settings = 1293, frameStep = 1311, sizeStep = 1318, startRun = 1320 };

class AssistantPanelTest : public MainWindowTest {
 protected:
  AssistantPanelTest() {
    // Lets the zero timer of addAssistant run first; otherwise it would hide the panel again after
    // the command has shown it.
    QApplication::processEvents();
    EXPECT_FALSE(panel.isVisible());
    commands.run(command::assistant);
  }
  void perform(Item step, const std::function<void(CblDialog&)>& act) {
    // The first command chooses the step, the second performs it and returns after the dialog has
    // closed.
    panel.sendCommand(step);
    whenDialogOpens(act);
    panel.sendCommand(step);
  }

  AssistantPanel& panel = addAssistant(workbench, [] {});
};

TEST_F(AssistantPanelTest, ReturnEndsTheWaitForTheFrame) {
  perform(frameStep, [](CblDialog& notice) { notice.sendCommand(okCommand); });
  EXPECT_TRUE(getHintText(panel, startRun).attention);
  QTest::keyClick(canvas(), Qt::Key_Return);
  // Zoom is off by default, so automatic follows frame.
  EXPECT_EQ(panel.assistant().step(), AssistantStep::automatic);
  EXPECT_FALSE(getHintText(panel, startRun).attention);
}

TEST_F(AssistantPanelTest, ARunStopsWhenNoPictureIsChosen) {
  // An empty command changes no picture, which the panel takes for a cancel.
  commands.add(command::openOrPreview, {[](const CommandCall&) {}});
  click(panel, startRun);
  EXPECT_TRUE(QTest::qWaitFor([&] { return panel.assistant().step() == AssistantStep::frame; }, 60000));
  EXPECT_FALSE(panel.assistant().isRunning());
}

TEST_F(AssistantPanelTest, TheOutputSizeIsTypedOrCancelled) {
  const FrameSettings before = workbench.frame();
  // Cancel comes first, so that the frame still has its former scale when it is compared.
  for (const int answer : {cancelCommand, okCommand}) {
    perform(sizeStep, [&](CblDialog& dialog) {
      typeText(dialog, outputWidth, "0");
      EXPECT_GT(workbench.frame().scaleX, 0);
      typeText(dialog, outputWidth, "6.1");
      dialog.sendCommand(answer);
    });
    EXPECT_NEAR(workbench.frame().scaleX, answer == okCommand ? 200 : before.scaleX, 1);
  }
}

TEST_F(AssistantPanelTest, TwoStepsAlwaysStayAndTheSettingsAreKept) {
  whenDialogOpens([](CblDialog& dialog) {
    for (const StepLook& look : stepLooks) {
      if (isItemChecked(dialog, look.checkBox)) click(dialog, look.checkBox);
    }
    dialog.sendCommand(okCommand);
  });
  panel.sendCommand(settings);
  EXPECT_EQ(loadCadrovelPrefs(session.appStore()).enabledStepCount(), 2);
  // Unticking from the top removes open, frame, automatic and gradation; output size and process
  // are the last two and stay. The current step, open, is gone, so the assistant skips to output
  // size.
  EXPECT_EQ(panel.assistant().step(), AssistantStep::outputSize);
  EXPECT_FALSE(panel.findItem(frameStep)->isVisible());
}

}  // namespace
