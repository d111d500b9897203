#include "settings/stores/background_commit.h"

#include <utility>

void BackgroundCommit::start(std::unique_ptr<NewFile> version) {
  const std::lock_guard lock(mutex_);
  waiting_ = std::move(version);
  result_.reset();
  if (std::exchange(isRunning_, true)) return;
  worker_ = std::async(std::launch::async, [this] { run(); });
}

std::optional<bool> BackgroundCommit::result() {
  const std::lock_guard lock(mutex_);
  return result_;
}

bool BackgroundCommit::wait() {
  std::unique_lock lock(mutex_);
  const std::shared_future<void> worker = worker_;
  lock.unlock();
  if (worker.valid()) worker.wait();
  return result().value_or(true);
}

void BackgroundCommit::run() {
  for (;;) {
    std::unique_ptr<NewFile> version;
    {
      const std::lock_guard lock(mutex_);
      if (!waiting_) {
        isRunning_ = false;
        return;
      }
      version = std::move(waiting_);
    }
    const bool isInPlace = version->commitOver();
    const std::lock_guard lock(mutex_);
    if (!waiting_) result_ = isInPlace;
  }
}
