#pragma once

#include <memory>
#include <string>

#include "batch/hotfolder/arriving_files.h"
#include "batch/hotfolder/hot_folder_recipe.h"
#include "filing/filing.h"

// The two halves of a file's way through a hot folder; both work on any thread. The first takes long and
// changes nothing that anybody sees, so many run side by side. The second gives the names and runs in order.
// Whatever fails or is killed when, a source goes only after its result is whole on the disk.

/// A result under a hidden name in the output folder. It is removed with the object, unless it got its name.
class HiddenResult {
 public:
  HiddenResult(const std::string& folder, const std::string& sourceName, EblSaveType type);
  ~HiddenResult();
  HiddenResult(const HiddenResult&) = delete;
  HiddenResult& operator=(const HiddenResult&) = delete;

  const std::string& path() const { return path_; }
  /// This name is free at the moment.
  std::string freePath() const;
  /// Takes a free name, waits for the disk, and gives the new path. Throws `WorkFailed`.
  std::string publish();

 private:
  std::string folder_, stem_, extension_, path_;
};

struct ProcessedFile {
  Outcome outcome = Outcome::cancelled();
  std::shared_ptr<HiddenResult> result = {};  ///< It exists when the outcome is "done".
  /// A source that has one, such as pages that the result lacks, is never deleted.
  std::string reasonToKeep = {};
  std::string note = {};  ///< what the user must know of a result all the same
  /// Nobody has written to the source for minutes, so it is complete, though the system can't tell.
  bool hasRestedForLong = false;
};

ProcessedFile processHotFolderFile(const HotFolderRecipe& recipe, const ArrivedFile& file, Progress& progress,
                                   const ProgressPicture& picture = {});

struct SettledFile {
  /// The source is as it was, and taking it again would only repeat this.
  bool isStuck = false;
  bool isBeingWritten = false;  ///< The file is left alone until its program closes it.
  /// The result is finished. The source may go to another disk when it has rested for minutes.
  bool leavesLater = false;
  std::string problem = {};  ///< It names the file, and says where the source is now.
  /// The source has gone to the archive or the error folder, or has been deleted.
  std::optional<FiledPicture> filed = {};
  std::string resultPath = {};
};

/// Nothing happens to a source that has changed since it was ready or is open for writing, or whose run was
/// cancelled.
SettledFile settleHotFolderFile(const HotFolderRecord& entry, const ArrivedFile& file,
                                const ProcessedFile& processed, Progress& progress);
