#include "platform/files/new_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <filesystem>

#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace {

constexpr ssize_t largePiece = 4 << 20;

constexpr std::string_view unfinishedMark = "~BLTemp";  ///< the number of the process follows

/// The file that a link points to, so that writing changes that file and keeps the link.
std::string behindLinks(const std::string& path) {
  std::error_code error;
  const auto target = std::filesystem::canonical(path, error);
  return error ? path : target.string();
}

std::string unfinishedNameBeside(const std::string& path) {
  static std::atomic<int> count = 0;
  return replacePathNameAndExt(
      path, std::string(unfinishedMark) + std::to_string(getpid()) + "-" + std::to_string(++count));
}

std::string folderOf(const std::string& path) {
  const std::string folder = splitPath(path).folder;
  return folder.empty() ? "." : folder;
}

void syncFolderOf(const std::string& path) {
  const int descriptor = open(folderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0) return;
  fsync(descriptor);
  close(descriptor);
}

bool isLeftByEndedProcess(std::string_view name) {
  if (!name.starts_with(unfinishedMark)) return false;
  pid_t process = 0;
  std::from_chars(name.data() + unfinishedMark.size(), name.data() + name.size(), process);
  return process > 0 && kill(process, 0) != 0 && errno == ESRCH;
}

}  // namespace

void sweepUnfinishedFilesBeside(const std::string& path) {
  walkFolderTree(folderOf(behindLinks(path)), 1, [](const std::filesystem::directory_entry& entry) {
    if (isLeftByEndedProcess(entry.path().filename().string())) unlink(entry.path().c_str());
    return true;
  });
}

NewFile::NewFile(const std::string& path) : path_(behindLinks(path)) {
  struct stat old {};
  const bool exists = stat(path_.c_str(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) {
    fail(EISDIR);
    return;
  }
  if (exists && access(path_.c_str(), W_OK) != 0) {
    fail(errno);
    return;
  }
  // Without a name it vanishes when the program is killed. Some file systems can't do that.
  descriptor_ = open(folderOf(path_).c_str(), O_RDWR | O_TMPFILE | O_CLOEXEC, 0666);
  while (descriptor_ < 0) {
    unfinishedPath_ = unfinishedNameBeside(path_);
    descriptor_ = open(unfinishedPath_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (errno != EEXIST) break;
  }
  if (descriptor_ < 0) {
    fail(errno);
  } else if (exists) {
    fchmod(descriptor_, old.st_mode & 0777);
  }
}

NewFile::~NewFile() {
  if (!keptPath_.empty()) unlink(keptPath_.c_str());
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
    // The disk takes a large piece while the next one is being made, and `commit` has little to wait for.
    if ((waitingBytes_ += count) >= largePiece) {
      sync_file_range(descriptor_, 0, 0, SYNC_FILE_RANGE_WRITE);
      waitingBytes_ = 0;
    }
    bytes = bytes.subspan(static_cast<std::size_t>(count));
    position_ += count;
  }
  return isGood();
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

/// A file can only replace another when it has a name.
bool NewFile::nameUnfinishedFile() {
  const std::string self = "/proc/self/fd/" + std::to_string(descriptor_);
  do {
    unfinishedPath_ = unfinishedNameBeside(path_);
    if (linkat(AT_FDCWD, self.c_str(), AT_FDCWD, unfinishedPath_.c_str(), AT_SYMLINK_FOLLOW) == 0)
      return true;
  } while (errno == EEXIST);
  return false;
}

bool NewFile::flush() {
  return isGood() && (fsync(descriptor_) == 0 || fail(errno));
}

bool NewFile::commit() {
  if (!flush()) return false;
  if (unfinishedPath_.empty() && !nameUnfinishedFile()) return fail(errno);
  if (rename(unfinishedPath_.c_str(), path_.c_str()) != 0) return fail(errno);
  close(descriptor_);
  descriptor_ = -1;
  syncFolderOf(path_);
  return true;
}

bool NewFile::commitOnTrial() {
  if (!flush()) return false;
  if (std::error_code missing; std::filesystem::is_regular_file(path_, missing)) {
    std::string aside = unfinishedNameBeside(path_);
    if (rename(path_.c_str(), aside.c_str()) != 0) return fail(errno);
    keptPath_ = std::move(aside);
  }
  return commit();
}

void NewFile::takeBack() {
  const bool isCommitted = descriptor_ < 0 && isGood();
  if (!keptPath_.empty()) {
    rename(keptPath_.c_str(), path_.c_str());
    keptPath_.clear();
  } else if (isCommitted) {
    unlink(path_.c_str());
  }
}
