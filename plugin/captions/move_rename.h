#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "captions/captions.h"
#include "filing/filing.h"

/// Stored settings hold these numbers.
enum class MoveRenameMode : std::int32_t { rename = 0, move = 1, copy = 2 };

struct MoveRenameJob {
  std::vector<std::string> paths = {};
  std::string nameTemplate = {};
  MoveRenameMode mode = MoveRenameMode::rename;
  std::string folder = {};  ///< Moved and copied files go here. It is made when it is missing.
  CblIptcBlock addedIptc = {};
};

struct PlannedName {
  std::string source;
  std::string target = {};  ///< It is empty when the template gives this file no usable name.
  bool isSidecar = false;   ///< The file goes along with another one of the list.
};

/// Says which names a run will give. It reads each folder once and remembers it, so that it can follow the
/// keys.
class RenamePlanner {
 public:
  /// There is one answer for each path of the job.
  std::vector<PlannedName> plan(const MoveRenameJob& job);

 private:
  class Run;
  const std::set<std::string>& namesIn(const std::string& folder);
  bool hasNamesake(const std::string& path);
  const std::vector<std::string>& sidecarsOf(const std::string& path);

  std::map<std::string, std::set<std::string>> folders_;
  std::map<std::string, std::vector<std::string>> sidecars_;
};

struct MoveRenameResult {
  std::vector<FiledPicture> filed;
  CaptionReport captions;
};

/// Runs on any thread. `onFiled` hears of each picture when it has its name and its caption.
MoveRenameResult moveAndRename(const MoveRenameJob& job, Progress& progress, const OnFiled& onFiled = {});

/// The files that dropping these paths stands for: folders give all that is in and below them. Hidden files,
/// links to folders and what an album keeps about its pictures are passed over.
std::vector<std::string> listDroppedFiles(const std::vector<std::string>& paths);
