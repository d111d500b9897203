#pragma once

#include <sys/stat.h>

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
  /// A file that replaces none: it gets its name from `takeFreeName`, not from `commit`.
  struct InFolder {
    std::string folder;
  };
  explicit NewFile(const InFolder& place);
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
  /// Writes `count` bytes of an open file, from `offset` on, without passing them through the program where
  /// the system can do that. A source that ends too early is an error.
  bool writeFrom(int source, std::int64_t offset, std::int64_t count);
  /// Reads back what was written; false when there aren't that many bytes.
  bool read(std::span<std::byte> bytes);
  /// Begins again with an empty file.
  bool clear();
  /// Tells where the next byte is written or read; a gap that is left reads as zeros.
  void seek(std::int64_t position) { position_ = position; }
  std::int64_t tell() const { return position_; }

  /// These are for a copy, after the last write. A file system that keeps neither is no error.
  void takeTime(const struct stat& original);
  void takeRights(const struct stat& original);
  /// Lets the disk begin, so that a later `flush` has little to wait for.
  void beginFlush();
  /// Brings everything to the disk, for files that must take their places together.
  [[nodiscard]] bool flush();
  /// Spares many small files the wait for the disk that each would have by itself, where their file system
  /// allows.
  static void flushTogether(std::span<NewFile* const> files);
  /// Brings everything to the disk and puts the file in its place. Nothing can be written afterwards.
  [[nodiscard]] bool commit();
  /// The same, but a file that has taken the place since this one was made stays, and the error is EEXIST.
  [[nodiscard]] bool commitUnlessTaken();
  bool isPlaceTaken() const;
  /// That, for one of several files that take their places together or not at all: what stood there is
  /// kept aside as long as the object lives, and `takeBack` puts it in its place again.
  [[nodiscard]] bool commitOnTrial();
  void takeBack();
  /// Brings everything to the disk and gives the file a name in its folder. When the name is taken the answer
  /// is false, the file stays good, and another name can be tried. The name itself is on the disk after
  /// `syncFolderOf`, which one call does for many files.
  [[nodiscard]] bool takeFreeName(const std::string& path);
  /// The same, but a file or link of that name is replaced unless it is write-protected.
  [[nodiscard]] bool takeNameOver(const std::string& path);

 private:
  bool fail(int error);
  void create();
  bool linkAs(const std::string& path) const;
  bool nameUnfinishedFile();
  void noteWritten(std::int64_t count);
  bool finish();

  std::string path_;
  std::string unfinishedPath_;  ///< empty while the file has no name
  std::string keptPath_;        ///< of the old file during a trial
  int descriptor_ = -1;
  int error_ = 0;
  std::int64_t position_ = 0;
  std::int64_t waitingBytes_ = 0;  ///< written since the disk was last told to begin
  bool isFlushed_ = false;
  bool replaces_ = false;  ///< Something stood in the place when this file was made.
};

/// Tells whether a name is taken, also by a link that leads nowhere.
bool isNameTaken(const std::string& path);
/// Renames a file or folder on one disk, and refuses a taken name in the same step. The result is 0 or the
/// system's code of the error: EEXIST for a taken name, EXDEV for another disk.
int renameWithoutReplacing(const std::string& source, const std::string& target);
/// Waits until the names in the folder of `path` are on the disk. The result is 0 or the system's code.
int syncFolderOf(const std::string& path);

/// Removes the unfinished files that killed programs have left in the folder of `path`.
void sweepUnfinishedFilesBeside(const std::string& path);
