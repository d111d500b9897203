#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <optional>
#include <string>

/// Tells whether a file is still the one that was looked at before.
struct FileStamp {
  std::int64_t size = 0;
  std::int64_t changed = 0;  ///< in nanoseconds since 1970

  bool operator==(const FileStamp&) const = default;
};

/// Whenever the program writes captions or a turn into a file, its time moves on by a microsecond.
constexpr bool isSameButForCaptions(const FileStamp& before, const FileStamp& now) {
  constexpr std::int64_t manyTimes = 1'000'000;
  return now == before || (now.changed > before.changed && now.changed < before.changed + manyTimes);
}

inline FileStamp fileStampOf(const struct stat& status) {
  constexpr std::int64_t second = 1'000'000'000;
  return {status.st_size, status.st_mtim.tv_sec * second + status.st_mtim.tv_nsec};
}

/// A file that can't be looked at has none.
inline std::optional<FileStamp> readFileStamp(const std::string& path) {
  struct stat status {};
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  return fileStampOf(status);
}
