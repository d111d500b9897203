/*
 * Gives the process one private folder for temporary files, made at first use and removed with its
 * contents at a normal exit. Each TemporaryFile reserves a path in it, without creating the file,
 * and deletes what lies there when it is destroyed.
 */
#include "platform/temporary_file.h"

#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "platform/paths.h"

namespace fs = std::filesystem;

namespace {

/// Whole pictures are kept here for a while, and "/tmp" often lies in memory.
std::string folderForLargeFiles() {
  const char* chosen = std::getenv("TMPDIR");
  if (chosen != nullptr && *chosen != '\0') return chosen;
  return access("/var/tmp", W_OK) == 0 ? "/var/tmp" : "/tmp";
}

struct PrivateFolder {
  std::string path = joinPath(folderForLargeFiles(), "brightlane-XXXXXX");

  PrivateFolder() {
    // mkdtemp overwrites the six X in place and makes a folder that only this user can open.
    if (mkdtemp(path.data()) == nullptr) {
      path.clear();
    } else {
      path += '/';
    }
  }
  ~PrivateFolder() {
    std::error_code error;
    if (!path.empty()) fs::remove_all(path, error);
  }
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;
};

}  // namespace

const std::string& temporaryFolder() {
  static const PrivateFolder folder;
  return folder.path;
}

TemporaryFile::TemporaryFile(std::string_view name) {
  // The number keeps equal names apart, also between threads: "1-a.tif", "2-a.tif".
  static std::atomic<int> count = 0;
  path_ = joinPath(temporaryFolder(), std::to_string(++count) + "-").append(name);
}

TemporaryFile::~TemporaryFile() {
  std::error_code error;
  if (!path_.empty()) fs::remove_all(path_, error);
}
