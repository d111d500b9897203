#pragma once

#include <string>
#include <vector>

#include "batch/job_entry.h"
#include "document/user_settings.h"
#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/output_names.h"
#include "platform/files/disks.h"

/// Where and how the files of a job are written.
struct JobOutput {
  std::string path = {};  ///< It is the folder, followed by the template of the names.
  EblSaveType type = EblSaveType::tiff;
  NamingSettings naming = {};
  bool useImageNumber = false;  ///< It is only read and kept.
  // A job file keeps the options of `type` alone.
  JPEGOptions jpeg = {};
  JPEG2000Options jpeg2000 = {};
  DCSOptions dcs = {};

  /// It ends with '/'.
  std::string folder() const;
  bool operator==(const JobOutput&) const = default;
};

/// A new job writes as the last one did, or else as the main window does, with `type` if there is one.
JobOutput initialJobOutput(const UserSettings& settings, std::optional<EblSaveType> type = {});
// These are the next new job's. When the store refuses them, only a convenience is lost.
void rememberJobOutputOptions(TaggedRecordFile& appStore, const JobOutput& output);
void rememberJobOutputPath(TaggedRecordFile& appStore, const std::string& path);

struct JobList {
  std::string name = {};
  JobOutput output = {};
  KnownDisks disks = {};  ///< That of the output folder, as of the first run.
  std::vector<JobEntry> entries = {};
  bool saved = false;     ///< The job has a file.
  bool modified = false;  ///< It differs from that file.

  /// The answer is -1 when the entry has left the list.
  int positionOf(EntryId id) const;
  /// Upper and lower case are the same. The entry `besides` doesn't count.
  bool hasFrameTitle(const std::string& title, EntryId besides = 0) const;
  /// A title that the job has already becomes "Kopie von ...".
  void insert(int position, std::vector<JobEntry> added);
  void append(std::vector<JobEntry> added) { insert(int(entries.size()), std::move(added)); }
  void remove(const std::vector<int>& positions);
  void resetStatus(const std::vector<int>& positions);
  std::vector<int> allPositions() const;
  /// Each entry has the number of its place, or the next that no other has. So a run of some doesn't write
  /// over the files of others, also when entries were deleted or moved since.
  std::vector<int> numbersInSeries() const;
  /// The same for entries whose files have one name, as those of "IMG_1.cr2" and "IMG_1.jpg".
  std::vector<int> nameNumbers() const;

 private:
  void keepNumbers();
};
