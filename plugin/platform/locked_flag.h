#pragma once

#include <atomic>

/// Asks a worker to stop: one thread sets it, the worker looks at it between two pieces of its work.
class LockedFlag {
 public:
  void set() { flag_ = true; }
  bool isSet() const { return flag_; }

 private:
  std::atomic<bool> flag_ = false;
};
