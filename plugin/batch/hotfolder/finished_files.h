#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "batch/hotfolder/arriving_files.h"

class SqliteConnection;

/// Remembers which files in the input folders have their results, also for the next start, so that none gets
/// a second one while its name, size and time stay. Any thread may call it. Nothing here fails: where
/// nothing can be written, it remembers until the program ends.
class FinishedFiles {
 public:
  using Time = ArrivingFiles::Time;

  FinishedFiles();
  ~FinishedFiles();

  /// Is called before the others, and before the output folders are swept. What a killed program had noted
  /// counts only if the result has its name. Folders that nobody has watched for a year are forgotten.
  void start(const std::vector<std::string>& inputFolders, Time now);
  /// The finished result, which is called `hidden` so far, takes the name `path` next.
  void expectResult(const std::string& folder, const ArrivedFile& file, const std::string& hidden,
                    const std::string& path, Time now);
  /// The original is where it belongs, and the user has heard of what is wrong.
  void noteSettled(const std::string& folder, const ArrivedFile& file);

  struct Finished {
    Time since;      ///< The file has its result since then.
    bool isSettled;  ///< It isn't when the program was killed before it came to the original.
  };
  std::optional<Finished> find(const std::string& folder, const ArrivedFile& file);
  void forget(const std::string& folder, const ArrivedFile& file);
  /// Files that have left the folder are forgotten. When its disk was unmounted, none has left.
  void keepListed(const std::string& folder, const std::vector<ArrivedFile>& listed);

 private:
  template <class Work>
  void withConnection(const Work& work);

  std::mutex mutex_;
  std::unique_ptr<SqliteConnection> connection_;
};
