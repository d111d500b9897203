#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/file_stamp.h"

/// A picture file in an input folder, as it was seen at one moment.
struct ArrivedFile {
  std::string name;
  FileStamp stamp;

  bool operator==(const ArrivedFile&) const = default;
};

/// Hidden files, and all that isn't a plain file or a link to one, are passed over. There is no list when the
/// folder can't be read.
using FolderListing = std::optional<std::vector<ArrivedFile>>;
FolderListing listArrivedFiles(const std::string& folder);

/// Follows the files of one input folder from listing to listing, until they have come to rest.
class ArrivingFiles {
 public:
  using Time = std::chrono::system_clock::time_point;
  /// Goes on evenly whenever somebody sets the computer's clock, and goes on from the last start to this one.
  static Time now();
  static constexpr std::chrono::milliseconds restingTime{5000};
  static constexpr std::chrono::minutes patience{3};

  /// Gives the files that have become ready, by name. The listing was made between `begun` and `ended`. A
  /// file is given once; it comes again only after it has changed, has been forgotten or postponed.
  std::vector<ArrivedFile> takeReadyFiles(const std::vector<ArrivedFile>& listed, Time begun, Time ended);
  /// The file has left. One that takes its name is new, even when it looks the same.
  void forget(const ArrivedFile& file);
  /// The file is given again at that time, unless it changes before.
  void postpone(const ArrivedFile& file, Time until);
  /// The answer is true once, when the file hasn't changed for minutes.
  bool isPatienceOver(const ArrivedFile& file, Time now);
  /// The moment when the next of the waiting files is due.
  std::optional<Time> nextReadyTime() const;

 private:
  struct HotFolderWatchSlot {
    FileStamp stamp;
    Time readyAt;  ///< It is `never` for those that were given.
    Time patienceEnds;
  };
  static constexpr Time never = Time::max();
  HotFolderWatchSlot* find(const ArrivedFile& file);

  std::map<std::string, HotFolderWatchSlot> slots_;
};
