#include "widgets/background_work.h"

#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QTest>

using testing::ElementsAre;

namespace {

int runUntilCancelled(Progress& progress) {
  while (!progress.cancelled()) std::this_thread::yield();
  return -1;
}

TEST(BackgroundWork, TheNewestRequestWins) {
  std::vector<int> results;
  auto keep = [&](int result) { results.push_back(result); };
  BackgroundWork work;
  work.start(runUntilCancelled, keep);
  for (int number : {1, 2}) work.start([=](Progress&) { return number; }, keep);
  ASSERT_TRUE(QTest::qWaitFor([&] { return !work.isBusy(); }, 60'000));
  EXPECT_THAT(results, ElementsAre(2));

  for (int number : {3, 4, 5}) work.startNext([=](Progress&) { return number; }, keep);
  work.finish();
  QCoreApplication::processEvents();
  EXPECT_THAT(results, ElementsAre(2, 3, 5));
}

TEST(BackgroundWork, TellsOfFailureAndNothingAfterItsEnd) {
  std::string reason;
  {
    BackgroundWork work;
    work.onFailure = [&](const Outcome& outcome) { reason += outcome.reason; };
    work.start([](Progress&) -> int { throw WorkFailed("voll"); }, [](int) { FAIL(); });
    work.finish();
    work.start(runUntilCancelled, [](int) { FAIL(); });
  }
  QCoreApplication::processEvents();
  EXPECT_EQ(reason, "voll");
}

}  // namespace
