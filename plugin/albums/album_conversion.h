#pragma once

#include <functional>
#include <string>
#include <vector>

#include "cameraraw/raw_picture.h"
#include "platform/tasks.h"

/// Decodes the camera files of an album into the cache ahead of time, one at a time and at low priority. It
/// never makes room in the cache. It belongs to the interface thread.
class AlbumConversion {
 public:
  enum class State { nothingToConvert = 1, filesWaiting = 2, converting = 3, stopping = 4 };
  struct Status {
    State state = State::nothingToConvert;
    int done = 0, total = 0;
    int cachePercent = 0;  ///< So much of the cache's allowed size is used.
  };

  AlbumConversion();

  std::function<void()> onStatus;
  /// The file has its decoded copy now.
  std::function<void(const std::string& path)> onConverted;
  /// The last fraction of a file is 1, however its conversion ends.
  std::function<void(const std::string& path, float fraction)> onFileProgress;

  const Status& status() const { return status_; }
  /// Stops what is going on, and counts the files of the folder that wait and have room.
  void count(const std::string& albumFolder, const RawCachePlace& cache);
  /// Converts the counted files.
  void start();
  /// The files are counted again afterwards.
  void stop();

 private:
  void convertNext();
  void show(State state);

  std::string folder_;
  RawCachePlace cache_;
  std::vector<std::string> waiting_;
  Status status_;
  int round_ = 0;  ///< Results of an earlier count are ignored.
  TaskGroup tasks_;
};
