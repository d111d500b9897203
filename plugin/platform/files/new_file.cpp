#include "platform/files/new_file.h"

#include <fcntl.h>
#include <linux/limits.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <tuple>
#include <vector>

#include "platform/files/paths.h"
#include "platform/files/unfinished_files.h"

namespace {

constexpr ssize_t largePiece = 4 << 20;

std::string folderOf(const std::string& path) {
  const std::string folder = splitPath(path).folder;
  return folder.empty() ? "." : folder;
}

/// An empty file or folder holds the name until the real one replaces it.
int renameOverHolder(const std::string& source, const std::string& target, const struct stat& file) {
  if (isNameTaken(target)) return EEXIST;
  // The note lets a sweep find the empty file of a killed program, which looks like any empty picture.
  const std::string note = S_ISREG(file.st_mode) && file.st_size > 0 ? noteOfHeldName(target) : "";
  const int noteFile = open(note.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (noteFile >= 0) flock(noteFile, LOCK_EX | LOCK_NB);
  const bool isFolder = S_ISDIR(file.st_mode);
  const int holder = isFolder ? mkdir(target.c_str(), 0700)
                              : open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  int error = holder < 0 ? errno : 0;
  if (error == 0 && !isFolder) close(holder);
  if (error == 0 && rename(source.c_str(), target.c_str()) != 0) {
    error = errno;
    // A network drive may report an error for a rename that it has done.
    if (isNameTaken(source)) std::remove(target.c_str());
  }
  if (noteFile >= 0) {
    unlink(note.c_str());
    close(noteFile);
  }
  return error;
}

/// Some file systems can't refuse a taken name while they rename. A second name is refused like that too, but
/// some have none.
int renameInSteps(const std::string& source, const std::string& target) {
  struct stat file {};
  if (lstat(source.c_str(), &file) != 0) return errno;
  if (S_ISDIR(file.st_mode) || linkat(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), 0) != 0)
    return renameOverHolder(source, target, file);
  if (unlink(source.c_str()) == 0 || errno == ENOENT) return 0;
  const int error = errno;
  if (isNameTaken(source)) unlink(target.c_str());
  return error;
}

/// Access lists are such attributes, and under "user." the tags and ratings of file managers.
void copyExtendedAttributes(const std::string& path, int file, std::string_view kind = {}) {
  if (listxattr(path.c_str(), nullptr, 0) <= 0) return;
  std::vector<char> names(XATTR_LIST_MAX + 1), value(XATTR_SIZE_MAX);
  if (listxattr(path.c_str(), names.data(), XATTR_LIST_MAX) < 0) return;
  for (const char* name = names.data(); *name != 0; name += std::string_view(name).size() + 1) {
    if (!std::string_view(name).starts_with(kind)) continue;
    if (const ssize_t size = getxattr(path.c_str(), name, value.data(), value.size()); size >= 0)
      fsetxattr(file, name, value.data(), std::size_t(size), 0);
  }
}

}  // namespace

std::string behindLinks(const std::string& path) {
  std::error_code error;
  const auto target = std::filesystem::canonical(path, error);
  return error ? path : target.string();
}

bool isNameTaken(const std::string& path) {
  struct stat entry {};
  return lstat(path.c_str(), &entry) == 0;
}

int renameWithoutReplacing(const std::string& source, const std::string& target) {
  if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0) return 0;
  const bool isUnsupported = errno == EINVAL || errno == ENOSYS || errno == EOPNOTSUPP;
  return isUnsupported ? renameInSteps(source, target) : errno;
}

int syncFolderOf(const std::string& path) {
  const int descriptor = open(folderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  // A folder that may be written but not read can't be waited for, and some file systems never can.
  if (descriptor < 0) return errno == EACCES ? 0 : errno;
  const int error = fsync(descriptor) == 0 || errno == EINVAL || errno == EOPNOTSUPP ? 0 : errno;
  close(descriptor);
  return error;
}

NewFile::NewFile(const std::string& path, bool mayReplace)
    : path_(behindLinks(path)), replaces_(mayReplace && isNameTaken(path_)) {
  struct stat old {};
  const bool exists = stat(path_.c_str(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) {
    fail(EISDIR);
    return;
  }
  if (exists && access(path_.c_str(), W_OK) != 0 && errno != ENOENT) {
    fail(errno);
    return;
  }
  create(0666);
  if (exists && isGood()) {
    // Only the administrator may keep another's name as the owner; the group is kept where the user is in it.
    if (fchown(descriptor_, old.st_uid, old.st_gid) != 0)
      std::ignore = fchown(descriptor_, uid_t(-1), old.st_gid);
    copyExtendedAttributes(path_, descriptor_);
    fchmod(descriptor_, old.st_mode & 0777);
  }
}

NewFile::NewFile(const InFolder& place) : path_(joinPath(place.folder, "~")) {
  if (path_.empty()) {
    fail(ENOENT);
  } else {
    create(place.rights);
  }
}

void NewFile::create(mode_t rights) {
  // Without a name it vanishes when the program is killed. Some file systems can't do that.
  descriptor_ = open(folderOf(path_).c_str(), O_RDWR | O_TMPFILE | O_CLOEXEC, rights);
  while (descriptor_ < 0) {
    unfinishedPath_ = unfinishedNameBeside(path_);
    descriptor_ = open(unfinishedPath_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, rights);
    if (errno != EEXIST) break;
  }
  if (descriptor_ < 0) {
    fail(errno);
  } else {
    // Where its process can't be seen, this shows that somebody is at work on it.
    flock(descriptor_, LOCK_EX | LOCK_NB);
  }
}

NewFile::~NewFile() {
  if (descriptor_ < 0) return;
  close(descriptor_);
  if (!unfinishedPath_.empty()) unlink(unfinishedPath_.c_str());
}

bool NewFile::fail(int error) {
  if (error_ == 0) error_ = error;
  return false;
}

bool NewFile::write(std::span<const std::byte> bytes) {
  while (isGood() && !bytes.empty()) {
    const ssize_t count = pwrite(descriptor_, bytes.data(), bytes.size(), position_);
    if (count < 0) return fail(errno);
    bytes = bytes.subspan(static_cast<std::size_t>(count));
    noteWritten(count);
  }
  return isGood();
}

bool NewFile::clear() {
  position_ = 0;
  isFlushed_ = false;
  return isGood() && (ftruncate(descriptor_, 0) == 0 || fail(errno));
}

bool NewFile::writeFrom(int source, std::int64_t offset, std::int64_t count) {
  constexpr std::int64_t bufferSize = 256 << 10;
  std::vector<std::byte> buffer;
  for (const std::int64_t end = offset + count; isGood() && offset < end;) {
    off64_t from = offset, to = position_;
    const auto wanted = std::size_t(std::min<std::int64_t>(end - offset, largePiece));
    ssize_t done = buffer.empty() ? copy_file_range(source, &from, descriptor_, &to, wanted, 0) : 0;
    if (done > 0) {
      noteWritten(done);
    } else {
      buffer.resize(bufferSize);
      done = pread(source, buffer.data(), std::min(wanted, buffer.size()), offset);
      if (done <= 0) return fail(done == 0 ? EIO : errno);
      write(std::span(buffer).first(std::size_t(done)));
    }
    offset += done;
  }
  return isGood();
}

void NewFile::noteWritten(std::int64_t count) {
  position_ += count;
  isFlushed_ = false;
  // The disk takes a large piece while the next one is being made, and `commit` has little to wait for.
  if ((waitingBytes_ += count) >= largePiece) beginFlush();
}

void NewFile::beginFlush() {
  sync_file_range(descriptor_, 0, 0, SYNC_FILE_RANGE_WRITE);
  waitingBytes_ = 0;
}

void NewFile::takeTime(const struct stat& original) {
  const timespec times[] = {original.st_atim, original.st_mtim};
  futimens(descriptor_, times);
}

void NewFile::takeAttributes(const std::string& original, bool areAllTaken) {
  copyExtendedAttributes(original, descriptor_, areAllTaken ? "" : "user.");
}

void NewFile::takeRights(mode_t rights) {
  fchmod(descriptor_, rights);
}

bool NewFile::read(std::span<std::byte> bytes) {
  while (isGood() && !bytes.empty()) {
    const ssize_t count = pread(descriptor_, bytes.data(), bytes.size(), position_);
    if (count < 0) return fail(errno);
    if (count == 0) return false;
    bytes = bytes.subspan(static_cast<std::size_t>(count));
    position_ += count;
  }
  return isGood();
}

bool NewFile::linkAs(const std::string& path) const {
  const std::string self = "/proc/self/fd/" + std::to_string(descriptor_);
  return linkat(AT_FDCWD, self.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

/// A file can only replace another when it has a name.
bool NewFile::nameUnfinishedFile() {
  do {
    unfinishedPath_ = unfinishedNameBeside(path_);
    if (linkAs(unfinishedPath_)) return true;
  } while (errno == EEXIST);
  return false;
}

bool NewFile::flush() {
  isFlushed_ = isGood() && (isFlushed_ || fsync(descriptor_) == 0 || fail(errno));
  return isFlushed_;
}

void NewFile::flushTogether(std::span<NewFile* const> files) {
  // This also waits for what other programs have written, so it pays only for many files. Network drives and
  // file systems outside the kernel promise nothing by it.
  constexpr std::size_t fewestFiles = 32;
  constexpr long trusted[] = {EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC, BTRFS_SUPER_MAGIC};
  if (files.size() < fewestFiles) return;
  const NewFile& first = *files.front();
  struct statfs disk {};
  if (fstatfs(first.descriptor_, &disk) != 0 || std::ranges::count(trusted, disk.f_type) == 0 ||
      syncfs(first.descriptor_) != 0)
    return;
  for (NewFile* file : files) {
    if (file->path_ != first.path_) continue;
    // Only this tells whether the disk refused the file's own data.
    file->isFlushed_ = sync_file_range(file->descriptor_, 0, 0,
                                       SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE |
                                           SYNC_FILE_RANGE_WAIT_AFTER) == 0 ||
                       file->fail(errno);
  }
}

bool NewFile::finish() {
  close(descriptor_);
  descriptor_ = -1;
  return true;
}

bool NewFile::commit() {
  if (replaces_) return commitOver();
  if (!takeFreeName(path_)) return isGood() && fail(EEXIST);
  syncFolderOf(path_);
  return true;
}

bool NewFile::commitOver() {
  if (!takeNameOver(path_)) return false;
  syncFolderOf(path_);
  return true;
}

bool NewFile::isPlaceTaken() const {
  return !replaces_ && isNameTaken(path_);
}

bool NewFile::takeNameOver(const std::string& path) {
  if (!flush()) return false;
  if (access(path.c_str(), W_OK) != 0 && errno == EACCES) return fail(errno);
  if (unfinishedPath_.empty() && !nameUnfinishedFile()) return fail(errno);
  if (rename(unfinishedPath_.c_str(), path.c_str()) != 0) return fail(errno);
  return finish();
}

bool NewFile::takeFreeName(const std::string& path) {
  if (!flush()) return false;
  int error = 0;
  if (!unfinishedPath_.empty()) {
    error = renameWithoutReplacing(unfinishedPath_, path);
  } else if (!linkAs(path)) {
    error = errno;
  }
  if (error == 0) return finish();
  return error != EEXIST && fail(error);
}

bool NewFile::commitAfter(std::span<NewFile* const> others) {
  // What takes long comes first, so that old and new files stand together only for a moment.
  for (NewFile* other : others)
    if (!other->flush()) return false;
  if (!flush()) return false;
  if (unfinishedPath_.empty() && !nameUnfinishedFile()) return fail(errno);
  // A sweep compares the others' times with this one.
  futimens(descriptor_, nullptr);
  const std::string kept = keptFolderOf(unfinishedPath_);
  const bool isDone =
      std::ranges::all_of(others, [&](NewFile* other) { return other->replaceKeeping(kept); }) && commit();
  for (NewFile* other : others) {
    if (isDone)
      unlink(other->placeIn(kept).c_str());
    else
      other->takeBack(kept);
  }
  // What could not be put back now is left to a sweep, which needs the unfinished file for that.
  if (rmdir(kept.c_str()) != 0 && errno != ENOENT && !isDone) unfinishedPath_.clear();
  return isDone;
}

std::string NewFile::placeIn(const std::string& folder) const {
  return joinPath(folder, getFileNamePart(path_));
}

/// What stands in the place goes to the folder `kept`.
bool NewFile::replaceKeeping(const std::string& kept) {
  if (std::error_code missing; replaces_ && std::filesystem::is_regular_file(path_, missing)) {
    if (mkdir(kept.c_str(), 0700) != 0 && errno != EEXIST) return fail(errno);
    if (rename(path_.c_str(), placeIn(kept).c_str()) != 0) return fail(errno);
  }
  return takeFreeName(path_) || (isGood() && fail(EEXIST));
}

void NewFile::takeBack(const std::string& kept) {
  const bool hasArrived = descriptor_ < 0;
  if (!hasArrived) {
    renameWithoutReplacing(placeIn(kept), path_);
  } else if (rename(placeIn(kept).c_str(), path_.c_str()) != 0 && errno == ENOENT) {
    unlink(path_.c_str());
  }
}
