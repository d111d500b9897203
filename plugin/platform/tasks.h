#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "platform/progress.h"

/// The tasks that run at one time plan for no more memory than this, unless one alone needs more.
constexpr std::int64_t taskMemoryBudget = std::int64_t(400) << 20;

struct TaskOptions {
  /// The bytes that the work is expected to hold. A task waits until they fit into the budget.
  std::int64_t memory = 0;
  /// The task goes before those that wait in its group.
  bool goesFirst = false;
  /// Is told the work's progress, on the group's thread.
  std::function<void(const ProgressState&)> onProgress = {};
};

/// Names a task within its group. No task has the number 0.
using TaskId = std::uint64_t;

/// One owner's share of the program's task queue, which does the work on many pictures: jobs, hot folders,
/// copies, thumbnails, prints.
///
///     tasks_.start([order](Progress& progress) { return renderThumbnail(order, progress); },
///                  [this](const Outcome& outcome, Bitmap picture) { show(outcome, picture); });
///
/// The first function runs on a worker and takes copies of what it needs. It ends by returning or by throwing
/// what `attempt` understands, and shows no alert. The second is called once, on the thread that made the
/// group, however the task ended. It gets what the work returned, or an empty value; work that returns
/// nothing, or an `Outcome` of its own, gives only the outcome.
///
/// A group's tasks begin in the order in which they were started. The queue runs about one task for each
/// processor, but every group may run one, so that a long job holds up nobody else. All tasks give way to the
/// preview. Make the group the last member of its owner: it ends first then.
class TaskGroup {
 public:
  enum class Priority { low, normal, high };
  struct Options {
    int atOnce = 0;  ///< 0 stands for the number of processors.
    Priority priority = Priority::normal;
  };

  TaskGroup() : TaskGroup(Options{}) {}
  explicit TaskGroup(Options options);
  /// Cancels all tasks and waits for those that run. Nobody is told how they ended.
  ~TaskGroup();
  TaskGroup(const TaskGroup&) = delete;
  TaskGroup& operator=(const TaskGroup&) = delete;

  template <class Work, class Done>
  TaskId start(Work work, Done done, TaskOptions options = {}) {
    using Result = std::invoke_result_t<Work&, Progress&>;
    if constexpr (std::is_void_v<Result>) {
      return add([work = std::move(work)](Progress& progress) mutable { return work(progress), Outcome(); },
                 std::move(done), std::move(options));
    } else if constexpr (std::is_same_v<Result, Outcome>) {
      return add(std::move(work), std::move(done), std::move(options));
    } else {
      auto result = std::make_shared<Result>();
      return add(
          [result, work = std::move(work)](Progress& progress) mutable {
            *result = work(progress);
            return Outcome();
          },
          [result, done = std::move(done)](const Outcome& outcome) mutable {
            done(outcome, std::move(*result));
          },
          std::move(options));
    }
  }

  /// A task that waits ends as cancelled. One that runs is asked to stop, and may still end as done.
  void cancel(TaskId id);
  void cancelAll();
  /// Cancels only the tasks that haven't begun.
  void cancelWaiting();

  /// The number of tasks whose end hasn't been told yet.
  int count() const;
  bool isBusy() const { return count() > 0; }
  /// Waits for all tasks, also for those that are started meanwhile, and tells their ends. It needs no event
  /// loop.
  void finish();

 private:
  struct Task;
  struct State;
  class Queue;

  TaskId add(std::function<Outcome(Progress&)> work, std::function<void(const Outcome&)> done,
             TaskOptions options);

  std::shared_ptr<State> state_;
};
