#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

/// A file that is written beside its final place and takes it only when it is complete, so that a full disk,
/// a crash or a cancelled run leaves what stood there before. Errors are remembered: it is enough to look at
/// `commit`.
///
///   NewFile file(path);
///   file.write(header);
///   while (...) file.write(rows);
///   if (!file.commit()) ... // the old file is untouched
class NewFile {
 public:
  explicit NewFile(const std::string& path);
  /// Removes the unfinished file unless `commit` succeeded.
  ~NewFile();
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;

  /// False once anything went wrong.
  bool isGood() const { return error_ == 0; }
  /// The system's code of the first error, such as ENOSPC for a full disk; 0 when there was none.
  int error() const { return error_; }

  bool write(std::span<const std::byte> bytes);
  bool write(std::string_view text) { return write(std::as_bytes(std::span(text))); }
  /// Reads back what was written; false when there aren't that many bytes.
  bool read(std::span<std::byte> bytes);
  /// Where the next byte is written or read; a gap that is left reads as zeros.
  void seek(std::int64_t position) { position_ = position; }
  std::int64_t tell() const { return position_; }

  /// Brings everything to the disk, for files that must take their places together.
  [[nodiscard]] bool flush();
  /// Brings everything to the disk and puts the file in its place. Nothing can be written afterwards.
  [[nodiscard]] bool commit();
  /// The same for one of several files that take their places together or not at all: what stood there is
  /// kept aside as long as the object lives, and `takeBack` puts it in its place again.
  [[nodiscard]] bool commitOnTrial();
  void takeBack();

 private:
  bool fail(int error);
  bool nameUnfinishedFile();

  std::string path_;
  std::string unfinishedPath_;  ///< empty while the file has no name
  std::string keptPath_;        ///< of the old file during a trial
  int descriptor_ = -1;
  int error_ = 0;
  std::int64_t position_ = 0;
  std::int64_t waitingBytes_ = 0;  ///< written since the disk was last told to begin
};

/// Removes the unfinished files that killed programs have left in the folder of `path`.
void sweepUnfinishedFilesBeside(const std::string& path);
