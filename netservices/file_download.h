#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "netservices/transfer.h"
#include "platform/files/new_file.h"
#include "platform/tasks.h"

/// A transfer into a file that has no name yet. It gets one only when its owner keeps it, so a failure, or
/// the end of the object, leaves the folder as it was. The file is never executable.
class FileDownload {
 public:
  struct Listener {
    std::function<void(std::int64_t received, std::optional<std::int64_t> announced)> progressed;
    /// After "done" the whole file is on the disk. The call may destroy the download.
    std::function<void(const Outcome& outcome)> ended;
  };

  /// Throws `WorkFailed` when no file can be made in the folder.
  FileDownload(const TransferOrder& order, const std::string& folder, Listener listener);

  std::int64_t size() const { return transfer_->received(); }
  /// The first 64 bytes of the file.
  const QByteArray& beginning() const { return beginning_; }

  // These throw `WorkFailed`.
  void keepInPlaceOf(const std::string& name);
  /// Adds a number when the name is taken, and gives the path.
  std::string keepUnderFreeName(const std::string& name);

 private:
  void write(const QByteArray& bytes);
  void bringToDisk();
  void requireGoodFile() const;

  std::string folder_;
  Listener listener_;
  NewFile file_;
  QByteArray beginning_;
  std::optional<Transfer> transfer_;
  TaskGroup disk_;
};
