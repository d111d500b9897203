#pragma once

#include <QObject>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "filing/filing.h"
#include "platform/tasks.h"

/// One run of copies or moves.
struct CopyRun {
  std::string title;                          ///< The status line shows it.
  std::string whatFailed = "kopiert werden";  ///< See `describeFailures`.
  /// It runs on a worker and reports each picture. Its answer is a further message for the user, or empty.
  std::function<std::string(Progress& progress, const OnFiled& report)> work = {};
  /// These two are called on the interface thread, before the followers hear of the picture.
  OnFiled onFiled = {};
  std::function<void()> onEnd = {};
};

/// Copies pictures in the background, one run after the other. It hands every result to `followPictures`, and
/// belongs to the interface thread.
class CopyQueue {
 public:
  CopyQueue();
  /// Cancels the runs and waits for the one that is going on.
  ~CopyQueue();

  /// The window that shows the copying fills these in.
  struct Listener {
    /// The fraction goes from 0 to 1 in each run.
    std::function<void(const std::string& title, float fraction)> onProgress;
    /// All runs have ended. The message tells what failed, and is empty when nothing did.
    std::function<void(const std::string& message)> onIdle;
  };
  Listener listener;

  void start(CopyRun run);

  bool isBusy() const { return tasks_.isBusy(); }
  /// Stops within the file. `onIdle` follows.
  void cancel() { tasks_.cancelAll(); }
  /// Waits until all runs have ended and are told.
  void finish() { tasks_.finish(); }

 private:
  struct Running;
  void deliver(Running& running);

  QObject receiver_;
  std::string message_;
  TaskGroup tasks_;
};
