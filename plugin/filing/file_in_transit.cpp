#include "filing/file_in_transit.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "filing/file_errors.h"
#include "platform/files/files.h"
#include "platform/files/plain_file.h"
#include "platform/files/write_error.h"
#include "platform/outcome.h"

namespace {

std::string describeTargetError(int error) {
  const bool isAboutName = error == ENAMETOOLONG || error == EINVAL || error == EILSEQ || error == EIO;
  return isAboutName ? describeFileError(error) : describeWriteError(error);
}

/// Memory cards know no rights, and call every file executable.
bool isOnMemoryCard(const PlainFile& file) {
  struct statfs disk {};
  return fstatfs(file.descriptor(), &disk) == 0 &&
         (disk.f_type == MSDOS_SUPER_MAGIC || disk.f_type == EXFAT_SUPER_MAGIC);
}

}  // namespace

void FileInTransit::copyInto(const std::string& folder, bool isMove, const Report& report) {
  // A cancel is noticed after each piece, also on a slow card.
  constexpr std::int64_t piece = 1 << 20;
  if (isMove && lstat(source_.c_str(), &original_) == 0 && S_ISLNK(original_.st_mode)) {
    linkText_ = std::filesystem::read_symlink(source_);
    place_.clear();
    return;
  }
  const PlainFile file(source_);
  if (file.error() == EISDIR) throw WorkFailed("Das ist keine gewöhnliche Datei.");
  if (file.error() != 0) throw WorkFailed(describeFileError(file.error()));
  original_ = file.status();
  const mode_t rights = original_.st_mode & (isOnMemoryCard(file) ? 0666 : 0777);
  // A copy is there to be worked on, also when it comes from a CD or a protected card.
  copy_ = std::make_unique<NewFile>(NewFile::InFolder{folder, rights | S_IRUSR | S_IWUSR});
  place_.clear();
  for (std::int64_t done = 0; done < size() && copy_->isGood(); done += piece) {
    report(done, size());
    copy_->writeFrom(file.descriptor(), done, std::min(piece, size() - done));
  }
  if (!copy_->isGood()) throw WorkFailed(describeTargetError(copy_->error()));
  requireComplete(file);
  if (struct stat now{}; fstat(file.descriptor(), &now) != 0 || !isSameFileState(now, original_))
    throw WorkFailed(fileChangedMeanwhile);
  copy_->takeAttributes(source_, isMove);
  if (isMove) copy_->takeRights(rights);
  copy_->takeTime(original_);
  copy_->beginFlush();
}

int FileInTransit::nameCopy(const std::string& path, bool replaces) {
  if (!copy_) return symlink(linkText_.c_str(), path.c_str()) == 0 ? 0 : errno;
  if (replaces ? copy_->takeNameOver(path) : copy_->takeFreeName(path)) return 0;
  return copy_->isGood() ? EEXIST : copy_->error();
}

FileInTransit::Arrival FileInTransit::takeName(const std::string& path, bool replaces) {
  if (replaces) requireComplete(PlainFile(path));
  int error = place_.empty() ? nameCopy(path, replaces) : renameWithoutReplacing(place_, path);
  if (error == EEXIST && !place_.empty() && (replaces || isSameEntry(place_, path)))
    error = rename(place_.c_str(), path.c_str()) == 0 ? 0 : errno;
  if (error == EEXIST) return Arrival::nameTaken;
  if (error == EXDEV && !isCopy()) return Arrival::otherDisk;
  if (error != 0) throw WorkFailed(describeTargetError(error));
  place_ = path;
  return Arrival::done;
}

bool FileInTransit::takeBack() {
  if (place_.empty() || place_ == source_) return true;
  if (!isCopy()) return renameWithoutReplacing(place_, source_) == 0;
  // A copy whose source has gone meanwhile is all that is left of the picture.
  struct stat source {};
  return lstat(source_.c_str(), &source) == 0 && unlink(place_.c_str()) == 0;
}

void FileInTransit::removeSource() const {
  // Some file systems don't bring it to the disk with the folder that a file has got its first name.
  if (const PlainFile named(place_); copy_ && (named.error() != 0 || fsync(named.descriptor()) != 0))
    throw WorkFailed(describeFileError(EIO));
  if (copy_) requireComplete(PlainFile(source_));
  struct stat now {};
  if (lstat(source_.c_str(), &now) == 0 && !isSameFileState(now, original_))
    throw WorkFailed(fileChangedMeanwhile);
  if (unlink(source_.c_str()) != 0 && errno != ENOENT) throw WorkFailed(describeFileError(errno));
}
