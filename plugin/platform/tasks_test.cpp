/*
 * Exercises the task groups with real threads: how each kind of end is told, the memory limit
 * across groups, the place kept for an idle group, and ends that change or destroy their own
 * group. Endless work that stops on cancelling keeps tasks running for as long as a test needs
 * them.
 */
#include "platform/tasks.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

namespace {

void workUntilCancelled(Progress& progress) {
  // The exception from throwIfCancelled is the one way out of this loop.
  for (;; std::this_thread::yield()) progress.throwIfCancelled();
}

void ignoreEnd(const Outcome&) {}

TEST(Tasks, EachEndsInItsOwnWayAndIsToldOnTheOwnersThread) {
  // With one task at a time, the endless first one surely keeps the others waiting until it is
  // cancelled.
  TaskGroup tasks({.atOnce = 1});
  std::vector<std::string> told;
  const auto tell = [&, owner = std::this_thread::get_id()](const Outcome& outcome, int value = 0) {
    EXPECT_EQ(std::this_thread::get_id(), owner);
    told.push_back(outcome.isCancelled() ? "cancelled" : outcome.reason + std::to_string(value));
  };
  const TaskId running = tasks.start(workUntilCancelled, tell);
  const TaskId waiting = tasks.start([](Progress&) { FAIL() << "A cancelled task has begun."; }, tell);
  tasks.start([](Progress&) -> int { throw WorkFailed("thrown "); }, tell);
  tasks.start([](Progress&) { return Outcome::failed("returned "); }, tell);
  tasks.start([](Progress&) { return 7; }, tell, {.goesFirst = true});
  tasks.cancel(waiting);
  tasks.cancel(running);
  EXPECT_EQ(tasks.count(), 5);
  tasks.finish();
  // The waiting task ends at once, before the running one. Then comes the task that goes first.
  // Work that threw leaves the value at 0, and so does an outcome without a value.
  EXPECT_THAT(told, testing::ElementsAre("cancelled", "cancelled", "7", "thrown 0", "returned 0"));
  EXPECT_FALSE(tasks.isBusy());
}

TEST(Tasks, NoMoreRunAtOnceThanFitIntoMemory) {
  // Two halves fill the budget exactly; a task of three times the budget must run alone.
  for (const auto& [memory, most] : {std::pair{taskMemoryBudget / 2, 2}, {taskMemoryBudget * 3, 1}}) {
    std::atomic<int> running = 0, done = 0;
    const auto work = [&, most = most](Progress&) {
      EXPECT_LE(++running, most);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      --running;
      ++done;
    };
    TaskGroup one, other;
    for (int i = 0; i < 12; ++i) (i % 2 ? one : other).start(work, ignoreEnd, {.memory = memory});
    one.finish();
    other.finish();
    EXPECT_EQ(done, 12);
  }
}

TEST(Tasks, LongWorkHoldsUpNoOtherGroupAndEndsWithItsOwner) {
  TaskGroup job({.priority = TaskGroup::Priority::high});
  // These never end by themselves and have the higher priority, yet the other group must get its
  // first task through.
  for (int i = 0; i < 300; ++i) {
    job.start(workUntilCancelled, [](const Outcome&) { FAIL() << "The owner is gone."; });
  }
  TaskGroup other({.priority = TaskGroup::Priority::low});
  bool done = false;
  other.start([](Progress&) {}, [&](const Outcome& outcome) { done = outcome.isDone(); });
  other.finish();
  EXPECT_TRUE(done);
}

TEST(Tasks, AnEndMayStartMoreOrDestroyTheGroup) {
  auto tasks = std::make_unique<TaskGroup>();
  const auto nothing = [](Progress&) {};
  tasks->start(nothing, [&](const Outcome&) {
    // finish() calls this, must then also tell the two new ends, and must return normally although
    // the second destroys the group.
    tasks->start(workUntilCancelled, ignoreEnd);
    tasks->start(nothing, [&](const Outcome&) { tasks.reset(); });
    tasks->cancelAll();
  });
  tasks->finish();
  EXPECT_EQ(tasks, nullptr);
}

}  // namespace
