#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <string>
#include <string_view>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "platform/files/unfinished_files.h"

/// The base of tests that need a folder, which goes with them.
class FolderTest : public testing::Test {
 protected:
  FolderTest() { EXPECT_TRUE(createFolderTree(folder_.path())); }

  std::string at(std::string_view name) const { return joinPath(folder_.path(), name); }
  /// Writes a file, with the folders above it, and returns its path.
  std::string put(std::string_view name, std::string_view text = "x") const {
    EXPECT_TRUE(createFolderTree(splitPath(at(name)).folder));
    EXPECT_TRUE(writeTextFile(at(name), text));
    return at(name);
  }

  TemporaryFile folder_{"folder"};
};

/// A name that a killed program has left beside `path`.
inline std::string abandonedNameBeside(const std::string& path) {
  const std::string process = '-' + std::to_string(getpid()) + '-';
  std::string name = unfinishedNameBeside(path);
  return name.replace(name.rfind(process), process.size(), "-2000000000-");
}

/// Makes every write past `size` bytes of a file fail, as on a full disk, for as long as the object lives.
class FullDisk {
 public:
  explicit FullDisk(rlim_t size) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &old_);
    const rlimit full{size, old_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &old_); }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  rlimit old_{};
};
