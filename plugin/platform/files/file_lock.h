#pragma once

#include <string>
#include <utility>

/// Keeps other writers, in this process and in others, from what the lock stands for, as long as this object
/// lives. The lock file stays and means nothing by itself. Programs that don't ask for the lock are not
/// stopped.
class FileLock {
 public:
  FileLock() = default;
  /// Takes the lock if it is free; never waits.
  explicit FileLock(const std::string& lockFile);
  ~FileLock() { release(); }
  FileLock(FileLock&& other) noexcept { swap(other); }
  FileLock& operator=(FileLock&& other) noexcept {
    swap(other);
    return *this;
  }

  bool isHeld() const { return descriptor_ >= 0; }
  /// The program that has the lock instead, such as "bl-launcher (4711)"; empty when the lock is held or when
  /// the lock file could not be made.
  const std::string& holder() const { return holder_; }
  void release();

 private:
  void swap(FileLock& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    std::swap(holder_, other.holder_);
  }

  int descriptor_ = -1;
  std::string holder_;
};
