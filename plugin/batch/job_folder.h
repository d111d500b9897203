#pragma once

#include <functional>
#include <string>
#include <vector>

#include "batch/job_list.h"

// A job is a folder in the jobs folder, with the job file and the files of its entries' records. What has
// changed in the open job lies there in a file of its own, so that it outlasts a sudden end. Other files in a
// job's folder are never touched.

constexpr std::size_t longestJobName = 32;
/// It must be a plain file name of at most 32 characters.
bool isValidJobName(const std::string& name);

/// The folder ends with '/', and isn't made here.
std::string jobFolder(const std::string& name);
bool jobExists(const std::string& name);
/// The names are sorted as lists show them.
std::vector<std::string> listJobs();
/// It is "Unbenannt-" with the first number that no job has.
std::string untitledJobName();

/// Saves the job under this name, which it has from then on. A job of that name is replaced when the new one
/// is whole. After a failure both are as they were.
Outcome saveJobFile(JobList& job, const std::string& name);
/// Changes that were kept come back, still unsaved. Throws `WorkFailed` with the text for the user.
JobList loadJobFile(const std::string& name, const UserSettings& settings);
Outcome deleteJobFiles(const std::string& name);

/// Keeps what has changed in the open job beside its file, which it doesn't touch.
Outcome keepChanges(const JobList& job);
void forgetChanges(const std::string& name);
/// They were open and changed when the program came to a sudden end.
std::vector<std::string> jobsWithKeptChanges();

/// What the user wants for an entry whose file is gone.
struct MissingFileAnswer {
  enum class Kind { cancel, remove, removeAll, change, changeAll };
  Kind kind = Kind::cancel;
  std::string newPath = {};
};
/// Pictures that were renamed in their folder since the job was saved are found there again.
void followRenamedSources(JobList& job, Progress& progress);
/// Pictures that were turned since the job was saved lie in it as they do by now.
void followTurnedSources(JobList& job, const RunSettings& settings, Progress& progress);
/// Gives the positions of the entries whose file is missing, or whose path another picture has taken.
std::vector<int> findLostSources(const JobList& job, Progress& progress);
/// Asks about each of them, as far as earlier answers leave it open. It is false when the user cancels.
bool settleLostSources(JobList& job, const std::vector<int>& lost, const RunSettings& settings,
                       const std::function<MissingFileAnswer(const std::string& path)>& ask);
