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

std::vector<ArrivedFile> ArrivingFiles::takeReadyFiles(const std::vector<ArrivedFile>& listed, Time begun,
                                                       Time ended) {
  std::vector<ArrivedFile> ready;
  auto former = std::exchange(slots_, {});
  for (const ArrivedFile& file : listed) {
    auto known = former.extract(file.name);
    if (!known || known.mapped().stamp != file.stamp) {
      slots_.emplace_hint(slots_.end(), file.name, HotFolderWatchSlot{file.stamp, ended, ended + patience});
      continue;
    }
    HotFolderWatchSlot& slot = slots_.insert(slots_.end(), std::move(known))->second;
    if (slot.isTaken || begun < slot.unchangedSince + restingTime) continue;
    slot.isTaken = true;
    ready.push_back(file);
  }
  return ready;
}

void ArrivingFiles::forget(const ArrivedFile& file) {
  const auto slot = slots_.find(file.name);
  if (slot != slots_.end() && slot->second.stamp == file.stamp) slots_.erase(slot);
}

bool ArrivingFiles::postpone(const ArrivedFile& file, Time now) {
  const auto found = slots_.find(file.name);
  if (found == slots_.end() || found->second.stamp != file.stamp) return false;
  HotFolderWatchSlot& slot = found->second;
  slot.isTaken = false;
  slot.unchangedSince = now;
  if (now < slot.waitsUntil) return false;
  slot.waitsUntil = Time::max();
  return true;
}

std::optional<ArrivingFiles::Time> ArrivingFiles::nextReadyTime() const {
  std::optional<Time> next;
  for (const auto& [name, slot] : slots_) {
    if (!slot.isTaken) next = std::min(next.value_or(Time::max()), slot.unchangedSince + restingTime);
  }
  return next;
}
