#include "platform/files/temporary_file.h"

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <mutex>

#include "platform/files/paths.h"

namespace fs = std::filesystem;

namespace {

struct PrivateFolder {
  std::string path;

  PrivateFolder() {
    // Whole pictures are kept here for a while, and "/tmp" often lies in memory.
    const char* chosen = std::getenv("TMPDIR");
    for (const char* parent : {chosen != nullptr ? chosen : "", "/var/tmp", "/tmp"}) {
      path = joinPath(parent, "brightlane-XXXXXX");
      if (mkdtemp(path.data()) != nullptr) {
        path += '/';
        return;
      }
    }
    path.clear();
  }
  ~PrivateFolder() {
    std::error_code error;
    if (!path.empty()) fs::remove_all(path, error);
  }
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;
};

std::mutex scratchFolderLock;
std::string chosenScratchFolder;

}  // namespace

const std::string& temporaryFolder() {
  static const PrivateFolder folder;
  return folder.path;
}

std::string scratchFolder() {
  const std::scoped_lock lock(scratchFolderLock);
  std::error_code error;
  return fs::is_directory(chosenScratchFolder, error) ? chosenScratchFolder : temporaryFolder();
}

void setScratchFolder(const std::string& folder) {
  const std::scoped_lock lock(scratchFolderLock);
  chosenScratchFolder = folder;
}

TemporaryFile::TemporaryFile(std::string_view name) {
  static std::atomic<int> count = 0;
  path_ = joinPath(temporaryFolder(), (std::to_string(++count) + "-").append(name));
}

TemporaryFile::~TemporaryFile() {
  std::error_code error;
  if (!path_.empty()) fs::remove_all(path_, error);
}
