#pragma once

#include <pthread.h>

#include <atomic>
#include <chrono>
#include <thread>

/// Aborts the thread that made it, so that its stack is shown, when it is not fed for `patience`.
class Watchdog {
 public:
  explicit Watchdog(std::chrono::seconds patience);
  void feed() { hunger_ = 0; }

 private:
  std::atomic<int> hunger_ = 0;  ///< in seconds
  std::jthread thread_;
};
