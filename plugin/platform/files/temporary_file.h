#pragma once

#include <string>
#include <string_view>
#include <utility>

/// Where the system wants large temporary files, with '/'.
std::string systemTemporaryFolder();

/// The folder for temporary files of this process in `parent`, with '/'. No other user can look into it, and
/// it is removed with everything in it when the process ends. The result is empty when it can't be made.
const std::string& temporaryFolder(const std::string& parent = systemTemporaryFolder());

/// Removes the temporary folders in `parent` that this user's killed processes have left. Whoever makes a new
/// one does this first.
void sweepTemporaryFolders(const std::string& parent);

/// A path of its own in a temporary folder, or an empty one when there is none. The file or folder that is
/// made there goes with this object.
class TemporaryFile {
 public:
  /// `name` is the end of the file name, for programs and people that look at the extension. What may become
  /// large goes to the folder that the user has chosen; the system's takes its place when that is of no use.
  explicit TemporaryFile(std::string_view name, const std::string& chosenFolder = {});
  ~TemporaryFile();
  TemporaryFile(TemporaryFile&& other) noexcept : path_(std::move(other.path_)) { other.path_.clear(); }
  TemporaryFile& operator=(TemporaryFile&& other) noexcept {
    std::swap(path_, other.path_);
    return *this;
  }

  const std::string& path() const { return path_; }

 private:
  std::string path_;
};
