#include "mainwindow/assistant/assistant.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

namespace {

using enum AssistantStep;

class AssistantTest : public testing::Test {
 protected:
  /// Lets pauses pass while there are any, and gives their number.
  int letTimePass() {
    int pauses = 0;
    for (; std::exchange(isClockRunning, false); ++pauses) assistant.onTimer();
    return pauses;
  }

  std::vector<AssistantStep> performed;
  bool isClockRunning = false, isGrey = false;
  CblCadrovel assistant{
      {},
      {.applies = [this](auto step) { return !isGrey || (step != globalColor && step != selectiveColor); },
       .perform = [this](auto step) { performed.push_back(step); },
       .startClock = [this] { isClockRunning = true; },
       .changed = [] {}}};
};

TEST_F(AssistantTest, ARunTakesTheEnabledStepsWaitsForTheFrameAndEnds) {
  assistant.start();
  letTimePass();
  EXPECT_EQ(performed, (std::vector{AssistantStep::open, frame}));
  EXPECT_TRUE(assistant.isWaitingForFrame());
  assistant.finishStep();
  letTimePass();
  EXPECT_EQ(performed, (std::vector{AssistantStep::open, frame, automatic, gradation, outputSize, process}));
  EXPECT_FALSE(assistant.isRunning());
  EXPECT_EQ(assistant.step(), AssistantStep::open);
}

TEST_F(AssistantTest, StepsThatDontApplyCostNoPauseAndARunEndsWithoutTheLastStep) {
  isGrey = true;
  assistant.setPreferences({.enabled = {0, 0, 0, 1, 0, 0, 1, 1, 1, 0, 0}});
  assistant.start();
  EXPECT_EQ(letTimePass(), 2);
  EXPECT_EQ(performed, (std::vector{automatic, outputSize}));
  EXPECT_FALSE(assistant.isRunning());
  EXPECT_EQ(assistant.step(), automatic);
}

TEST_F(AssistantTest, TheSecondClickPerformsAndStopEndsARun) {
  assistant.choose(gradation);
  EXPECT_TRUE(performed.empty());
  assistant.choose(gradation);
  EXPECT_EQ(assistant.step(), outputSize);
  assistant.start();
  assistant.choose(process);
  assistant.stop();
  letTimePass();
  EXPECT_EQ(performed, std::vector{gradation});
  EXPECT_EQ(assistant.step(), outputSize);
}

}  // namespace
