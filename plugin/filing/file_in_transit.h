#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/files/new_file.h"

/// One file on its way to another name: either the file itself, or a copy that has no name yet. Failures
/// throw `WorkFailed` with the reason for the user.
class FileInTransit {
 public:
  explicit FileInTransit(std::string source) : source_(std::move(source)), place_(source_) {}

  const std::string& source() const { return source_; }
  /// Tells where the file or its copy stands now.
  const std::string& place() const { return place_; }
  bool isCopy() const { return copy_ || !linkText_.empty(); }
  NewFile* copy() const { return copy_.get(); }
  std::int64_t size() const { return original_.st_size; }

  /// From here on the copy is what travels. `report` gets the bytes done and in all, and may throw.
  using Report = std::function<void(std::int64_t done, std::int64_t total)>;
  void copyInto(const std::string& folder, bool isMove, const Report& report);

  enum class Arrival { done, nameTaken, otherDisk };
  Arrival takeName(const std::string& path, bool replaces);
  /// Gives the file its old name again, or removes the copy. It answers whether all is as it was.
  bool takeBack();
  /// Removes the source of a copy that is on the disk, unless it has changed since it was read.
  void removeSource() const;

 private:
  int nameCopy(const std::string& path, bool replaces);

  std::string source_, place_;
  struct stat original_ {};
  std::unique_ptr<NewFile> copy_;
  std::string linkText_;  ///< A link travels to another disk as this text.
};
