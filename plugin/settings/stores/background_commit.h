#pragma once

#include <future>
#include <memory>
#include <mutex>
#include <optional>

#include "platform/files/new_file.h"

/// Commits new versions of a file in the background, because a busy disk may need seconds for it. A version
/// that waits when a newer one comes is dropped.
class BackgroundCommit {
 public:
  void start(std::unique_ptr<NewFile> version);
  /// Tells whether the newest version took its place; nothing as long as one is on its way, or when there was
  /// none.
  std::optional<bool> result();
  /// Waits for the newest version; false when it failed. Any thread may wait while another starts a newer
  /// one.
  bool wait();

 private:
  void run();

  std::mutex mutex_;
  std::unique_ptr<NewFile> waiting_;
  bool isRunning_ = false;
  std::optional<bool> result_;
  std::shared_future<void> worker_;
};
