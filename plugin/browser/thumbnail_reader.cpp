/*
 * Hands the file reads of one pane to two task groups, wishes at high priority and preparation at
 * low. want(), prepare() and the end of a read lead to startTasks(), which fills the free places.
 * running_ ties a path to the number of its current read, so that an outdated result can be told
 * apart and dropped.
 */
#include "browser/thumbnail_reader.h"

#include <QThread>
#include <algorithm>

void ThumbnailReader::want(std::vector<Wish> wishes, int side) {
  wishes_.assign(std::move_iterator(wishes.begin()), std::move_iterator(wishes.end()));
  side_ = side;
  startTasks();
}

void ThumbnailReader::prepare(std::vector<std::string> paths) {
  toPrepare_.assign(std::move_iterator(paths.begin()), std::move_iterator(paths.end()));
  startTasks();
}

void ThumbnailReader::stop() {
  wishes_.clear();
  toPrepare_.clear();
  // With no number left here, a read that still comes to its end isn't told to onRead.
  running_.clear();
  wantedTasks_.cancelAll();
  preparingTasks_.cancelAll();
}

/// The queue gets only as many tasks as can begin at once, so that the order can still change.
void ThumbnailReader::startTasks() {
  static const int atOnce = QThread::idealThreadCount();
  while (wantedTasks_.count() < atOnce) {
    // A wish for a path that is being read stays in the queue until that read has ended.
    const auto next =
        std::ranges::find_if(wishes_, [this](const Wish& wish) { return !running_.contains(wish.path); });
    if (next == wishes_.end()) break;
    start(wantedTasks_, *next, side_);
    wishes_.erase(next);
  }
  // With 8 places and 3 wanted reads, up to 5 files are prepared meanwhile.
  while (wishes_.empty() && !toPrepare_.empty() && wantedTasks_.count() + preparingTasks_.count() < atOnce) {
    if (!running_.contains(toPrepare_.front())) start(preparingTasks_, {toPrepare_.front()}, 0);
    toPrepare_.pop_front();
  }
}

void ThumbnailReader::start(TaskGroup& tasks, const Wish& wish, int side) {
  // The wish is copied, since startTasks() erases it from the deque right after this.
  const auto work = [supply = supply_, wish, side](Progress&) -> ScreenThumbnail {
    if (side == 0) return {supply.thumbnails.prepareThumbnail(wish.path)};
    const Thumbnail thumbnail = supply.thumbnails.loadThumbnail(wish.path, side, wish.quality);
    return {thumbnail, thumbnail.pixels ? supply.colors.toScreen(*thumbnail.pixels) : QImage(), side};
  };
  const std::uint64_t number = running_[wish.path] = ++lastRead_;
  tasks.start(work, [this, path = wish.path, side, number](const Outcome& outcome, ScreenThumbnail read) {
    const auto found = running_.find(path);
    if (found == running_.end() || found->second != number) return startTasks();
    running_.erase(found);
    // A failed read is made final, or it would be wished for again without end.
    if (!outcome.isDone()) read = {{.readability = Readability::refused, .isFinal = true}, {}, side};
    // A wish that came while the file was read is met now, or becomes one for the full thumbnail.
    if (side == side_) std::erase_if(wishes_, [&](const Wish& other) { return other.path == path; });
    if (!read.thumbnail.isFinal) wishes_.push_back({path});
    startTasks();
    if (onRead) onRead(path, read);
  });
}
