#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "batch/hotfolder/arriving_files.h"
#include "batch/hotfolder/settle_file.h"
#include "platform/tasks.h"

/// Watches input folders and sends their files on their way. All that touches a disk runs on the task queue;
/// the object belongs to one thread, on which it calls its listener.
class HotFolderWatch {
 public:
  using Time = ArrivingFiles::Time;
  static constexpr std::chrono::milliseconds lookingPeriod{500};

  struct Listener {
    /// The watch has no timer of its own: it asks for the next call of `look`.
    std::function<void(std::chrono::milliseconds delay)> lookAgainIn = [](auto) {};
    std::function<void(const std::string& reason)> refused = [](auto&) {};
    std::function<void(const std::string& text)> problem = [](auto&) {};
    std::function<void(const std::string& path)> fileWritten = [](auto&) {};
    /// Of the files that run side by side the oldest is shown. The name is empty when all work has ended.
    std::function<void(const std::string& name)> fileChanged = [](auto&) {};
    /// The picture is null unless it has changed.
    std::function<void(const ProgressState& state, const Bitmap* picture)> progressed = [](auto&, auto*) {};
  };

  explicit HotFolderWatch(Listener listener, std::function<Time()> clock = ArrivingFiles::now);
  ~HotFolderWatch();

  /// Checks the folders, and either refuses or begins to look at them. All files are new then, but for those
  /// that have their results.
  void start(std::vector<HotFolderRecipe> recipes);
  /// The files that run come to their end; no other is begun.
  void stop();
  /// Stops, and ends the runs at once. Their sources stay where they are.
  void cancel();
  /// Reads all input folders.
  void look();

  bool isWatching() const { return isWatching_; }
  bool hasWork() const { return !runs_.empty() || settling_.isBusy(); }
  /// Waits until no task is left. It needs no event loop.
  void finish();

 private:
  struct Folder;
  struct Look;
  struct Run;

  /// It is told once, and an empty text when it has gone.
  void noteObstacle(Folder& folder, const std::string& obstacle) const;
  void takeLooks(const std::vector<Look>& looks, Time begun);
  void beginRuns();
  void process(const std::shared_ptr<Run>& run);
  void showProgress(Run& run, const ProgressState& state) const;
  void settleOldestRun();
  void tellOldestRun() const;
  void endOldestRun(const SettledFile& settled);
  /// What becomes of the file in its folder.
  void follow(const Run& run, const SettledFile& settled);
  void lookAtEarlyOriginals(Time until);

  Listener listener_;
  std::function<Time()> clock_;
  bool isWatching_ = false;
  int round_ = 0;  ///< What was asked before the last stop is of no use when it comes.
  std::vector<std::shared_ptr<Folder>> folders_;
  std::deque<std::shared_ptr<Run>> ready_, runs_;
  std::deque<std::pair<Time, EarlyOriginal>> earlyOriginals_;  ///< They are looked at at that time.
  FinishedFiles finished_;
  TaskGroup looking_{{.atOnce = 1}}, settling_{{.atOnce = 1}}, processing_;
};
