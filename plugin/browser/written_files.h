#pragma once

#include <QSocketNotifier>
#include <QTimer>
#include <functional>
#include <optional>
#include <string>

#include "platform/files/file_stamp.h"
#include "platform/tasks.h"

/// Tells soon after a picture of one folder has been written to its end, has got another name or has gone, or
/// the folder itself has. `QFileSystemWatcher` says nothing about a file that is written over in its place,
/// and follows a folder that gets another name. The system tells nothing of what other computers do in a
/// shared folder, so the folder's time is looked at, too.
class WrittenFiles {
 public:
  explicit WrittenFiles(std::function<void()> onWritten);
  ~WrittenFiles();
  WrittenFiles(const WrittenFiles&) = delete;
  WrittenFiles& operator=(const WrittenFiles&) = delete;

  /// It takes the place of the one before. Another folder may have got its name since the last call.
  void watch(const std::string& folder);

 private:
  void takeEvents();
  void lookAtFolder();

  int events_, watched_ = -1;
  std::string folder_;
  std::optional<FileStamp> seen_;  ///< the folder as it was when that was last told
  QTimer telling_, looking_;
  std::optional<QSocketNotifier> notifier_;
  TaskGroup tasks_{{.atOnce = 1}};
};
