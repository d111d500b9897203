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
  /// It replaces at most what stands there now, and that only when it may.
  explicit NewFile(const std::string& path, bool mayReplace = true);
  /// A file that gets its name from `takeFreeName`, not from `commit`. The user's mask takes away `rights`.
  struct InFolder {
    std::string folder;
    mode_t rights = 0666;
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

  /// These are for a copy, after the last write and in this order. What a file system doesn't keep is no
  /// error. A copy takes the user's own attributes, such as tags and ratings; what moves takes all.
  void takeAttributes(const std::string& original, bool areAllTaken);
  void takeRights(mode_t rights);
  void takeTime(const struct stat& original);
  /// Lets the disk begin, so that a later `flush` has little to wait for.
  void beginFlush();
  /// Brings everything to the disk, for files that must take their places together.
  [[nodiscard]] bool flush();
  /// Spares many small files the wait for the disk that each would have by itself, where their file system
  /// allows.
  static void flushTogether(std::span<NewFile* const> files);
  /// Brings everything to the disk and puts the file in its place. Nothing can be written afterwards. A file
  /// that has taken the place since this one was made stays, and the error is EEXIST.
  [[nodiscard]] bool commit();
  bool isPlaceTaken() const;
  bool replaces() const { return replaces_; }
  /// The same for what only this program writes: whatever stands in the place by now is replaced.
  [[nodiscard]] bool commitOver();
  /// All take their places, or none does. This one comes last, as it may refer to the others.
  [[nodiscard]] bool commitAfter(std::span<NewFile* const> others);
  /// Brings everything to the disk and gives the file a name in its folder. When the name is taken the answer
  /// is false, the file stays good, and another name can be tried. The name itself is on the disk after
  /// `syncFolderOf`, which one call does for many files.
  [[nodiscard]] bool takeFreeName(const std::string& path);
  /// The same, but a file or link of that name is replaced unless it is write-protected.
  [[nodiscard]] bool takeNameOver(const std::string& path);

 private:
  bool fail(int error);
  void create(mode_t rights);
  bool linkAs(const std::string& path) const;
  bool nameUnfinishedFile();
  void noteWritten(std::int64_t count);
  bool finish();
  std::string placeIn(const std::string& folder) const;
  bool replaceKeeping(const std::string& kept);
  void takeBack(const std::string& kept);

  std::string path_;
  std::string unfinishedPath_;  ///< empty while the file has no name
  int descriptor_ = -1;
  int error_ = 0;
  std::int64_t position_ = 0;
  std::int64_t waitingBytes_ = 0;  ///< written since the disk was last told to begin
  bool isFlushed_ = false;
  bool replaces_ = false;  ///< Something stood in the place when this file was made, and may go.
};

/// The file that a link points to, so that writing changes that file and keeps the link.
std::string behindLinks(const std::string& path);
/// Tells whether a name is taken, also by a link that leads nowhere.
bool isNameTaken(const std::string& path);
/// Renames a file or folder on one disk, and refuses a taken name in the same step. The result is 0 or the
/// system's code of the error: EEXIST for a taken name, EXDEV for another disk.
int renameWithoutReplacing(const std::string& source, const std::string& target);
/// Waits until the names in the folder of `path` are on the disk. The result is 0 or the system's code.
int syncFolderOf(const std::string& path);
