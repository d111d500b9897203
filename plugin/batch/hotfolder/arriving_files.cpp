#include "batch/hotfolder/arriving_files.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "imagefiles/image_files.h"

namespace {

/// The program's own unfinished files have no extension, so they would pass for camera files.
bool mayBePicture(const std::string& name) {
  return !name.starts_with('.') && !name.starts_with("~BLTemp") && isSupportedImageFile(name);
}

}  // namespace

FolderListing listArrivedFiles(const std::string& folder) {
  const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  if (!entries) return std::nullopt;
  std::vector<ArrivedFile> files;
  while (const dirent* entry = readdir(entries.get())) {
    struct stat file {};
    if (mayBePicture(entry->d_name) && fstatat(dirfd(entries.get()), entry->d_name, &file, 0) == 0 &&
        S_ISREG(file.st_mode))
      files.push_back({entry->d_name, fileStampOf(file)});
  }
  std::ranges::sort(files, {}, &ArrivedFile::name);
  return files;
}

ArrivingFiles::Time ArrivingFiles::now() {
  using Steady = std::chrono::steady_clock;
  static const Time firstTime = std::chrono::system_clock::now();
  static const Steady::time_point first = Steady::now();
  return firstTime + std::chrono::duration_cast<Time::duration>(Steady::now() - first);
}

std::vector<ArrivedFile> ArrivingFiles::takeReadyFiles(const std::vector<ArrivedFile>& listed, Time begun,
                                                       Time ended) {
  std::vector<ArrivedFile> ready;
  auto former = std::exchange(slots_, {});
  for (const ArrivedFile& file : listed) {
    auto known = former.extract(file.name);
    if (!known || known.mapped().stamp != file.stamp) {
      slots_.emplace_hint(slots_.end(), file.name,
                          HotFolderWatchSlot{file.stamp, ended + restingTime, ended + patience});
      continue;
    }
    HotFolderWatchSlot& slot = slots_.insert(slots_.end(), std::move(known))->second;
    if (begun < slot.readyAt) continue;
    slot.readyAt = never;
    ready.push_back(file);
  }
  return ready;
}

ArrivingFiles::HotFolderWatchSlot* ArrivingFiles::find(const ArrivedFile& file) {
  const auto slot = slots_.find(file.name);
  return slot != slots_.end() && slot->second.stamp == file.stamp ? &slot->second : nullptr;
}

void ArrivingFiles::forget(const ArrivedFile& file) {
  if (find(file)) slots_.erase(file.name);
}

void ArrivingFiles::postpone(const ArrivedFile& file, Time until) {
  if (HotFolderWatchSlot* slot = find(file)) slot->readyAt = until;
}

bool ArrivingFiles::isPatienceOver(const ArrivedFile& file, Time now) {
  HotFolderWatchSlot* slot = find(file);
  if (!slot || now < slot->patienceEnds) return false;
  slot->patienceEnds = never;
  return true;
}

std::optional<ArrivingFiles::Time> ArrivingFiles::nextReadyTime() const {
  std::optional<Time> next;
  for (const auto& [name, slot] : slots_)
    if (slot.readyAt != never) next = std::min(next.value_or(never), slot.readyAt);
  return next;
}
