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
    /// A run has ended. The sentence tells how many pictures it has brought, and where they are.
    std::function<void(const std::string& news)> onArrived;
    /// All runs have ended. The message tells what failed or was cancelled, and is empty when nothing was.
    std::function<void(const std::string& message)> onIdle;
  };
  Listener listener;

  void start(CopyRun run);
  /// Looks at the files of a run to come, which can take long, and doesn't wait for the runs before it.
  /// `then` gets the answer on the interface thread, and may start the run. After a cancel it isn't called.
  void prepare(std::function<bool(Progress& progress)> look, std::function<void(bool answer)> then);

  bool isBusy() const { return looks_.isBusy() || tasks_.isBusy(); }
  /// Stops within the file. `onIdle` follows.
  void cancel();
  /// Waits until all runs have ended and are told.
  void finish();
  /// Waits only for what is being prepared.
  void finishPreparing() { looks_.finish(); }

 private:
  struct Running;
  void deliver(Running& running);
  void tellIfIdle();

  QObject receiver_;
  std::string message_;
  bool isCutShort_ = false;  ///< The user has cancelled, and files are missing for that.
  int cancels_ = 0;
  TaskGroup tasks_, looks_;
};
