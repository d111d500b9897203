#include "widgets/background_work.h"

struct BackgroundWork::Run {
  Request request;
  std::optional<Progress> progress;
  Outcome outcome;
};

BackgroundWork::~BackgroundWork() {
  cancel();
  if (worker_.joinable()) worker_.join();
}

void BackgroundWork::cancel() {
  waiting_.reset();
  if (running_) running_->progress->cancel();
}

void BackgroundWork::finish() {
  while (running_) endRun();
}

void BackgroundWork::request(Request request) {
  waiting_ = std::move(request);
  if (!running_) runWaiting();
}

void BackgroundWork::tell(const std::weak_ptr<Run>& run, std::function<void()> call) {
  auto ifRunning = [this, run, call = std::move(call)] {
    if (running_ && run.lock() == running_) call();
  };
  QMetaObject::invokeMethod(&receiver_, ifRunning, Qt::QueuedConnection);
}

void BackgroundWork::runWaiting() {
  running_ = std::make_shared<Run>();
  running_->request = *std::exchange(waiting_, {});
  std::weak_ptr<Run> identity = running_;
  running_->progress.emplace([this, identity](const ProgressState& state) {
    tell(identity, [this, state] {
      if (onProgress && !running_->progress->cancelled()) onProgress(state);
    });
  });
  worker_ = std::thread([this, identity, &run = *running_] {
    run.outcome = attempt([&] { run.request.work(*run.progress); });
    tell(identity, [this] { endRun(); });
  });
}

/// Delivers last: whoever gets the result may ask for more, or delete this object.
void BackgroundWork::endRun() {
  worker_.join();
  std::shared_ptr<Run> run = std::exchange(running_, {});
  if (waiting_) runWaiting();
  if (run->progress->cancelled()) return;
  if (run->outcome.isDone()) {
    run->request.deliver();
  } else if (run->outcome.hasFailed() && onFailure) {
    onFailure(run->outcome);
  }
}
