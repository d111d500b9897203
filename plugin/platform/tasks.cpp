/*
 * Runs the tasks of all groups on pool threads, under one queue for the whole process. A task goes
 * from its group's waiting list to the running list when dispatch finds room for it, and from
 * there to the ended list; cancelling a waiting task skips the middle step. Each end posts a call
 * to the group's thread, which takes a task from the ended list and calls its `done`. One mutex
 * guards these lists for all groups, and no `done` or progress listener is called under it.
 */
#include "platform/tasks.h"

#include <oneapi/tbb/task_arena.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QObject>
#include <QThread>
#include <QThreadPool>
#include <algorithm>
#include <condition_variable>
#include <deque>
#include <limits>
#include <mutex>
#include <tuple>
#include <vector>

struct TaskGroup::Task {
  TaskId id = 0;
  std::function<Outcome(Progress&)> work;
  std::function<void(const Outcome&)> done;
  TaskOptions options;
  std::unique_ptr<Progress> progress;
  // A task that is cancelled while it waits never gets another outcome, so this is the one that is
  // told.
  Outcome outcome = Outcome::cancelled();
};

/// The queue's mutex guards the three lists; everything else belongs to the group's thread.
struct TaskGroup::State : std::enable_shared_from_this<State> {
  Options options;
  std::deque<std::unique_ptr<Task>> waiting, running, ended;
  TaskId lastId = 0;
  // Counts the tasks that were added and whose `done` hasn't been called. It is used on the
  // group's thread alone and so needs no lock.
  int untold = 0;
  /// Carries calls to the group's thread, and drops them when the group is gone.
  std::unique_ptr<QObject> receiver = std::make_unique<QObject>();

  void post(std::function<void(State&)> call) {
    QMetaObject::invokeMethod(
        receiver.get(),
        [this, call = std::move(call)] {
          const auto kept = shared_from_this();  // The call may destroy the group.
          call(*this);
        },
        Qt::QueuedConnection);
  }
  // The caller holds the mutex. The posted call isn't tied to this task: it tells whichever end is
  // first in the list, and does nothing if finish() has told them all already.
  void end(std::unique_ptr<Task> task) {
    ended.push_back(std::move(task));
    post(&State::tellOneEnd);
  }
  void tellOneEnd();
  void tellProgress(TaskId id, const ProgressState& shown);
};

/// Decides which task begins next. Qt's pool only lends the threads.
class TaskGroup::Queue {
 public:
  static Queue& instance() {
    static Queue queue;
    return queue;
  }

  /// Begins every task that may run now. The caller holds the mutex.
  void dispatch() {
    while (State* group = nextGroup()) {
      // The pointer stays valid while the list changes, because the list owns the task through a
      // unique_ptr and the task itself doesn't move.
      Task* task = group->running.emplace_back(std::move(group->waiting.front())).get();
      group->waiting.pop_front();
      ++running_;
      memory_ += task->options.memory;
      pool_.start([this, group, task] { run(*group, *task); });
    }
  }

  std::mutex mutex;
  std::condition_variable taskEnded;
  std::vector<State*> groups;

 private:
  // The pool must not hold back tasks by a limit of its own, since dispatch has already counted
  // them as running.
  Queue() { pool_.setMaxThreadCount(std::numeric_limits<int>::max()); }

  bool hasRoomFor(const State& group) const {
    const int atOnce = group.options.atOnce > 0 ? group.options.atOnce : processors_;
    const int running = int(group.running.size());
    // A group that runs nothing has room even when all processors are taken. With 8 processors and
    // 8 running tasks, an idle group still begins its first as the ninth, while a busy group
    // waits.
    return running < atOnce && (running == 0 || running_ < processors_);
  }

  State* nextGroup() {
    std::vector<State*> ready;
    std::ranges::copy_if(groups, std::back_inserter(ready),
                         [&](const State* group) { return !group->waiting.empty() && hasRoomFor(*group); });
    // Groups that run nothing come first, then the more urgent ones, then those that run less.
    std::ranges::stable_sort(ready, {}, [](const State* group) {
      return std::tuple(!group->running.empty(), -int(group->options.priority), group->running.size());
    });
    // Suppose tasks of 300 MB run under the budget of 400 MB. If the first ready group wants 200
    // MB, a later one that wants 50 MB waits too, although it would fit. Tasks that state no
    // memory still pass. A task above the whole budget begins once memory_ is 0.
    bool oneWaitsForMemory = false;
    for (State* group : ready) {
      const std::int64_t memory = group->waiting.front()->options.memory;
      if (memory == 0) return group;
      // Small tasks don't pass a large one, or its memory would never come free.
      if (!oneWaitsForMemory && (memory_ == 0 || memory_ + memory <= taskMemoryBudget)) return group;
      oneWaitsForMemory = true;
    }
    return nullptr;
  }

  /// The system and oneTBB's workers both prefer the preview to a thread that runs this.
  static void runBehindPreview(Task& task) {
    constexpr int niceness = 10;
    // On Linux a thread id limits this to the calling thread. The niceness stays with the thread,
    // which does no harm to others because pool_ serves this queue alone.
    setpriority(PRIO_PROCESS, id_t(gettid()), niceness);
    tbb::task_arena arena(tbb::task_arena::automatic, 1, tbb::task_arena::priority::low);
    Outcome own;
    task.outcome = attempt([&] {
      // The task may have been cancelled between dispatch and this point; then its work isn't
      // called.
      task.progress->throwIfCancelled();
      arena.execute([&] { own = task.work(*task.progress); });
    });
    // `attempt` reports what was thrown. The outcome that the work returned counts only if nothing
    // was.
    if (task.outcome.isDone()) task.outcome = own;
  }

  void run(State& group, Task& task) {
    runBehindPreview(task);
    // What the work captured is released here on the worker, outside the lock and before the end
    // is told.
    task.work = {};
    const std::lock_guard lock(mutex);
    --running_;
    memory_ -= task.options.memory;
    const auto place = std::ranges::find(group.running, &task, &std::unique_ptr<Task>::get);
    group.end(std::move(*place));
    // The emptied place must go before dispatch, which may add to this list and make the iterator
    // invalid.
    group.running.erase(place);
    dispatch();
    // Several groups may wait on this one condition, so all are woken. Once the lock is released,
    // a waiting destructor may go on, and `group` must not be touched any more.
    taskEnded.notify_all();
  }

  const int processors_ = QThread::idealThreadCount();
  int running_ = 0;
  std::int64_t memory_ = 0;
  QThreadPool pool_;
};

void TaskGroup::State::tellOneEnd() {
  std::unique_ptr<Task> task;
  {
    const std::lock_guard lock(Queue::instance().mutex);
    if (ended.empty()) return;
    task = std::move(ended.front());
    ended.pop_front();
  }
  --untold;
  // The task has left the list, the count is lowered and the mutex is free, so `done` may start
  // tasks, cancel them or destroy the group. Nothing of the state is used after it.
  task->done(task->outcome);
}

void TaskGroup::State::tellProgress(TaskId id, const ProgressState& shown) {
  std::function<void(const ProgressState&)> listener;
  {
    const std::lock_guard lock(Queue::instance().mutex);
    // Progress that was posted shortly before the end can arrive when the task is already in
    // `ended`. Once the end has been told, the task isn't found and the progress is dropped.
    for (const auto* tasks : {&running, &ended}) {
      const auto task = std::ranges::find(*tasks, id, &Task::id);
      if (task != tasks->end()) listener = (*task)->options.onProgress;
    }
  }
  if (listener) listener(shown);
}

TaskGroup::TaskGroup(Options options) : state_(std::make_shared<State>()) {
  state_->options = options;
  Queue& queue = Queue::instance();
  const std::lock_guard lock(queue.mutex);
  queue.groups.push_back(state_.get());
}

TaskGroup::~TaskGroup() {
  cancelAll();
  Queue& queue = Queue::instance();
  std::deque<std::unique_ptr<Task>> untold;
  {
    std::unique_lock lock(queue.mutex);
    queue.taskEnded.wait(lock, [&] { return state_->running.empty(); });
    std::erase(queue.groups, state_.get());
    untold.swap(state_->ended);
  }
  // If `done` destroys the group inside finish(), that loop still holds the state; the zero ends
  // it. Resetting the receiver drops the calls that are still queued.
  state_->untold = 0;
  state_->receiver.reset();
}

TaskId TaskGroup::add(std::function<Outcome(Progress&)> work, std::function<void(const Outcome&)> done,
                      TaskOptions options) {
  const TaskId id = ++state_->lastId;
  std::function<void(const ProgressState&)> show;
  if (options.onProgress) {
    // The plain pointer is enough, because the destructor waits until no task of the group runs.
    show = [group = state_.get(), id](const ProgressState& shown) {
      group->post([id, shown](State& state) { state.tellProgress(id, shown); });
    };
  }
  // This is read before `options` is moved into the task.
  const bool goesFirst = options.goesFirst;
  std::unique_ptr<Task> task(new Task{id, std::move(work), std::move(done), std::move(options),
                                      std::make_unique<Progress>(std::move(show))});
  ++state_->untold;

  Queue& queue = Queue::instance();
  const std::lock_guard lock(queue.mutex);
  // Of several tasks that go first, the one added last begins first.
  state_->waiting.insert(goesFirst ? state_->waiting.begin() : state_->waiting.end(), std::move(task));
  queue.dispatch();
  return id;
}

void TaskGroup::cancel(TaskId id) {
  Queue& queue = Queue::instance();
  const std::lock_guard lock(queue.mutex);
  if (const auto task = std::ranges::find(state_->running, id, &Task::id); task != state_->running.end()) {
    (*task)->progress->cancel();
  }
  if (const auto task = std::ranges::find(state_->waiting, id, &Task::id); task != state_->waiting.end()) {
    state_->end(std::move(*task));
    state_->waiting.erase(task);
    // The cancelled task may have been the one that waited for memory, so another may be able to
    // begin now.
    queue.dispatch();
  }
}

void TaskGroup::cancelAll() {
  // The waiting tasks go first; otherwise the places of the cancelled running ones would be filled
  // from them.
  cancelWaiting();
  const std::lock_guard lock(Queue::instance().mutex);
  for (const auto& task : state_->running) task->progress->cancel();
}

void TaskGroup::cancelWaiting() {
  Queue& queue = Queue::instance();
  const std::lock_guard lock(queue.mutex);
  for (auto& task : state_->waiting) state_->end(std::move(task));
  state_->waiting.clear();
  queue.dispatch();
}

int TaskGroup::count() const {
  return state_->untold;
}

void TaskGroup::finish() {
  Queue& queue = Queue::instance();
  // The copy keeps the state alive if a `done` destroys the group. The lock ends with the loop's
  // body, before tellOneEnd takes the same mutex.
  for (const auto state = state_; state->untold > 0; state->tellOneEnd()) {
    std::unique_lock lock(queue.mutex);
    queue.taskEnded.wait(lock, [&] { return !state->ended.empty(); });
  }
}
