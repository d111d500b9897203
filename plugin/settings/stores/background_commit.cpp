#include "settings/stores/background_commit.h"

void BackgroundCommit::start(std::unique_ptr<NewFile> version) {
  {
    const std::lock_guard lock(mutex_);
    waiting_ = std::move(version);
    result_.reset();
    if (isRunning_) return;
    isRunning_ = true;
  }
  worker_ = std::async(std::launch::async, [this] { run(); });
}

std::optional<bool> BackgroundCommit::result() {
  const std::lock_guard lock(mutex_);
  return result_;
}

bool BackgroundCommit::wait() {
  if (worker_.valid()) worker_.wait();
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
