#include "platform/files/temporary_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <map>
#include <mutex>

#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view folderPrefix = "brightlane-process-";

/// A process holds this on its folder for as long as it lives, however it ends.
class FolderLock {
 public:
  explicit FolderLock(const std::string& path)
      : descriptor_(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC)) {}
  ~FolderLock() {
    if (descriptor_ >= 0) close(descriptor_);
  }
  FolderLock(const FolderLock&) = delete;
  FolderLock& operator=(const FolderLock&) = delete;

  bool take() const { return flock(descriptor_, LOCK_EX | LOCK_NB) == 0; }

  /// A new folder has a moment without its lock.
  bool isOldFolderOfUser() const {
    constexpr int leastSeconds = 60;
    struct stat status {};
    return fstat(descriptor_, &status) == 0 && status.st_uid == geteuid() &&
           std::time(nullptr) - status.st_mtime >= leastSeconds;
  }

 private:
  int descriptor_;
};

class PrivateFolder {
 public:
  explicit PrivateFolder(const std::string& parent) : path_(makeIn(parent)), lock_(path_) { lock_.take(); }
  ~PrivateFolder() {
    std::error_code error;
    if (!path_.empty()) fs::remove_all(path_, error);
  }
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  const std::string& path() const { return path_; }

 private:
  static std::string makeIn(const std::string& parent) {
    sweepTemporaryFolders(parent);
    std::string path = joinPath(parent, std::string(folderPrefix) + "XXXXXX");
    return mkdtemp(path.data()) != nullptr ? path + '/' : "";
  }

  std::string path_;
  FolderLock lock_;
};

}  // namespace

std::string systemTemporaryFolder() {
  // Whole pictures are kept here for a while, and "/tmp" often lies in memory.
  const char* chosen = std::getenv("TMPDIR");
  for (const std::string folder : {chosen != nullptr ? chosen : "", "/var/tmp"}) {
    if (isDirectory(folder) && access(folder.c_str(), W_OK | X_OK) == 0)
      return folder.ends_with('/') ? folder : folder + '/';
  }
  return "/tmp/";
}

const std::string& temporaryFolder(const std::string& parent) {
  static std::mutex making;
  static std::map<std::string, PrivateFolder> folders;
  const std::lock_guard lock(making);
  return folders.try_emplace(parent, parent).first->second.path();
}

void sweepTemporaryFolders(const std::string& parent) {
  walkFolderTree(parent, 1, [](const fs::directory_entry& entry) {
    if (!entry.path().filename().string().starts_with(folderPrefix)) return true;
    std::error_code error;
    const FolderLock lock(entry.path());
    if (lock.isOldFolderOfUser() && lock.take()) fs::remove_all(entry.path(), error);
    return true;
  });
}

TemporaryFile::TemporaryFile(std::string_view name, const std::string& chosenFolder) {
  static std::atomic<int> count = 0;
  const std::string folder = isDirectory(chosenFolder) ? temporaryFolder(chosenFolder) : "";
  path_ = joinPath(folder.empty() ? temporaryFolder() : folder, (std::to_string(++count) + "-").append(name));
}

TemporaryFile::~TemporaryFile() {
  std::error_code error;
  if (!path_.empty()) fs::remove_all(path_, error);
}
