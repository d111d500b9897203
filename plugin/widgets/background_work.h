#pragma once

#include <QObject>
#include <functional>
#include <memory>
#include <optional>
#include <thread>
#include <type_traits>
#include <utility>

#include "platform/progress.h"

/// Work on a thread of its own while the user goes on, such as a preview. The newest request wins.
///
///     rendering_.start([frame = frame()](Progress& progress) { return render(frame, progress); },
///                      [this](QImage picture) { view_->setPicture(picture); });
///
/// The first function runs on the worker and takes copies of what it needs; two of them never run at once.
/// The second gets the result on the interface thread, unless the work was cancelled or this object is gone.
/// Make it the last member of its owner: it ends first then, and waits for the cancelled work.
class BackgroundWork {
 public:
  BackgroundWork() = default;
  ~BackgroundWork();

  /// Cancels the work before it.
  template <class Work, class Done>
  void start(Work work, Done done) {
    cancel();
    startNext(std::move(work), std::move(done));
  }

  /// Lets the work that is running end and deliver, and replaces only one that waits: for a drag, whose
  /// steps come faster than pictures can be made.
  template <class Work, class Done>
  void startNext(Work work, Done done) {
    auto result = std::make_shared<std::optional<std::invoke_result_t<Work&, Progress&>>>();
    request(
        {[result, work = std::move(work)](Progress& progress) mutable { result->emplace(work(progress)); },
         [result, done = std::move(done)]() mutable { done(std::move(**result)); }});
  }

  void cancel();
  bool isBusy() const { return running_ || waiting_; }
  /// Waits for all that is asked for, and delivers it.
  void finish();

  /// Both are called on the interface thread. `onFailure` gets what `attempt` makes of the work's exception.
  std::function<void(const Outcome&)> onFailure;
  std::function<void(const ProgressState&)> onProgress;

 private:
  struct Request {
    std::function<void(Progress&)> work;
    std::function<void()> deliver;
  };
  struct Run;

  void request(Request request);
  void runWaiting();
  void endRun();
  /// Calls `call` on the interface thread, if `run` is still the running one by then.
  void tell(const std::weak_ptr<Run>& run, std::function<void()> call);

  QObject receiver_;
  std::optional<Request> waiting_;
  std::shared_ptr<Run> running_;
  std::thread worker_;
};
