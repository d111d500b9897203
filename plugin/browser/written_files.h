#pragma once

#include <QSocketNotifier>
#include <QTimer>
#include <functional>
#include <optional>
#include <string>

/// Tells soon after a picture of one folder has been written to its end, has got another name or has gone, or
/// the folder itself has. `QFileSystemWatcher` says nothing about a file that is written over in its place,
/// and follows a folder that gets another name.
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

  int events_, watched_ = -1;
  QTimer telling_;
  std::optional<QSocketNotifier> notifier_;
};
