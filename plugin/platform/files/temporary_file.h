#pragma once

#include <string>
#include <string_view>
#include <utility>

/// The folder for temporary files of this process, with '/'. No other user can look into it, and it is
/// removed with everything in it when the process ends. Empty when it can't be made.
const std::string& temporaryFolder();

/// Where nameless files with whole pictures lie: the folder that the user has chosen for this process, or
/// else the temporary one. From any thread.
std::string scratchFolder();
void setScratchFolder(const std::string& folder);

/// A path of its own in the temporary folder, or an empty one when there is none. The file or folder that is
/// made there goes with this object.
class TemporaryFile {
 public:
  /// `name` is the end of the file name, for programs and people that look at the extension.
  explicit TemporaryFile(std::string_view name);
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
