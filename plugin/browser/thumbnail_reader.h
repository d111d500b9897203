#pragma once

#include <QImage>
#include <deque>
#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "browser/picture_supply.h"
#include "platform/tasks.h"

struct ScreenThumbnail {
  Thumbnail thumbnail;
  QImage image = {};  ///< its pixels in the monitor's colours, unturned; null when there are none
  int side = 0;       ///< that was asked for; 0 when the thumbnail was only prepared
};

/// Reads the thumbnails of one pane on the task queue, on all processors. Make it the last member of its
/// owner.
class ThumbnailReader {
 public:
  struct Wish {
    std::string path;
    ThumbnailQuality quality = ThumbnailQuality::full;
  };

  explicit ThumbnailReader(const PictureSupply* supply) : supply_(*supply) {}

  /// These are read next, in this order; earlier wishes that haven't begun are dropped. A quick thumbnail
  /// that isn't final is followed by the full one when all other wishes are met.
  void want(std::vector<Wish> wishes, int side);
  /// These go into the database while nothing is wanted. They take the place of those that still wait.
  void prepare(std::vector<std::string> paths);
  /// What is being read of a file that has changed isn't told.
  void forget(const std::string& path) { running_.erase(path); }
  void stop();

  bool isBusy() const { return wantedTasks_.isBusy() || preparingTasks_.isBusy(); }
  /// The number of files that are still to be prepared.
  int unprepared() const { return int(toPrepare_.size()) + preparingTasks_.count(); }

  /// It is called on the owner's thread.
  std::function<void(const std::string& path, const ScreenThumbnail& read)> onRead;

 private:
  void startTasks();
  void start(TaskGroup& tasks, const Wish& wish, int side);

  const PictureSupply& supply_;
  std::deque<Wish> wishes_;
  int side_ = 0;
  std::deque<std::string> toPrepare_;
  std::unordered_map<std::string, std::uint64_t> running_;  ///< the number of the read that counts for a path
  std::uint64_t lastRead_ = 0;
  TaskGroup wantedTasks_{{.priority = TaskGroup::Priority::high}};
  TaskGroup preparingTasks_{{.priority = TaskGroup::Priority::low}};
};
