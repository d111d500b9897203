#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <optional>
#include <string>

/// Tells whether a file is still the one that was looked at before.
struct FileStamp {
  std::int64_t size = 0;
  std::int64_t seconds = 0, nanoseconds = 0;  ///< of the last change

  bool operator==(const FileStamp&) const = default;
};

/// A file that can't be looked at has none.
inline std::optional<FileStamp> readFileStamp(const std::string& path) {
  struct stat status {};
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  return FileStamp{status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}
