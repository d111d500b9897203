/*
 * Joins two sources of news about a folder into one delayed call: inotify events, and a comparison
 * of the folder's stamp every 3 seconds. Both start telling_, which waits 400 ms and then calls
 * the owner once for what came meanwhile. If inotify can't be had, the comparison works alone.
 */
#include "browser/written_files.h"

#include <sys/inotify.h>
#include <unistd.h>

#include <array>
#include <utility>

#include "thumbnails/folder_listing.h"

WrittenFiles::WrittenFiles(std::function<void()> onWritten)
    : events_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)) {
  constexpr int tellingMilliseconds = 400, lookingMilliseconds = 3000;
  telling_.setSingleShot(true);
  telling_.setInterval(tellingMilliseconds);
  telling_.callOnTimeout([this, tell = std::move(onWritten)] {
    // The stamp is renewed before telling, so that lookAtFolder() doesn't tell of the same change
    // again.
    seen_ = readFileStamp(folder_);
    tell();
  });
  looking_.setInterval(lookingMilliseconds);
  looking_.callOnTimeout([this] { lookAtFolder(); });
  if (events_ < 0) return;  // too many programs watch something
  notifier_.emplace(events_, QSocketNotifier::Read);
  QObject::connect(&*notifier_, &QSocketNotifier::activated, &*notifier_, [this] { takeEvents(); });
}

WrittenFiles::~WrittenFiles() {
  // The notifier must go before its descriptor is closed.
  notifier_.reset();
  if (events_ >= 0) close(events_);
}

void WrittenFiles::watch(const std::string& folder) {
  folder_ = folder;
  seen_ = readFileStamp(folder);
  looking_.start();
  if (events_ < 0) return;
  // inotify gives the same number again for a folder that it already watches; removing that one
  // would end the new watch.
  const int former = std::exchange(
      watched_, inotify_add_watch(events_, folder.c_str(),
                                  IN_CLOSE_WRITE | IN_MOVE | IN_DELETE | IN_MOVE_SELF | IN_DELETE_SELF));
  if (former >= 0 && former != watched_) inotify_rm_watch(events_, former);
}

void WrittenFiles::lookAtFolder() {
  if (tasks_.isBusy()) return;
  const auto look = [folder = folder_](Progress&) { return readFileStamp(folder); };
  tasks_.start(look, [this, folder = folder_](const Outcome& outcome, const std::optional<FileStamp>& now) {
    // A look that began before the last watch() may belong to another folder, and is then dropped.
    if (outcome.isDone() && folder == folder_ && now != seen_ && !telling_.isActive()) telling_.start();
  });
}

void WrittenFiles::takeEvents() {
  alignas(inotify_event) std::array<char, 4096> bytes;
  for (ssize_t size; (size = read(events_, bytes.data(), bytes.size())) > 0;) {
    for (const char* next = bytes.data(); next < bytes.data() + size;) {
      const auto& event = *reinterpret_cast<const inotify_event*>(next);
      const bool isFolder = event.mask & (IN_MOVE_SELF | IN_DELETE_SELF | IN_UNMOUNT);
      // Albums are stored beside their pictures. The end of the watch on the former folder is told, too.
      const std::string_view name = event.len > 0 ? event.name : ".";
      const bool isPicture = name.find('.') == name.npos || hasListedExtension(name);
      // A running timer isn't started anew, so steady writing can't put the call off.
      if ((isPicture || isFolder) && !telling_.isActive()) telling_.start();
      next += sizeof event + event.len;
    }
  }
}
