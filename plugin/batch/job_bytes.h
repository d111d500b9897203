#pragma once

#include <span>
#include <string>
#include <vector>

#include "batch/job_list.h"
#include "platform/byte_reader.h"

// Jobs as files and the clipboard hold them. The readers throw `DataError`. The writers throw `WorkFailed`
// when a path or a name doesn't fit its field.

std::vector<std::byte> writeJobFile(const JobList& job);
/// The entries come without their records. What older versions of the file lack is taken from `settings`.
JobList readJobFile(std::span<const std::byte> bytes, const UserSettings& settings);

/// So many bytes of a file tell `isJobOfThisProgram` enough.
constexpr std::size_t jobFileHeadSize = 68;
/// Jobs for a scanner lie in the same folder, and are not offered.
bool isJobOfThisProgram(std::span<const std::byte> head);

/// Each file is named once, however many entries share it.
std::vector<const RecordsFile*> recordFilesOf(const JobList& job);

/// On the clipboard the files of the records follow the entries.
std::vector<std::byte> writeClipboardEntries(const JobList& job);
/// Entries of a job with another output than `output` have no files there, and wait.
std::vector<JobEntry> readClipboardEntries(std::span<const std::byte> bytes, const JobOutput& output);

/// Throws `WorkFailed` when the entry could not be saved.
void requireEntryFits(const JobEntry& entry);

// The type and the options of the output, as the job file and the application store have them.
constexpr std::size_t outputOptionsSize = 32;
void writeOutputOptions(ByteWriter& out, const JobOutput& output);
void readOutputOptions(ByteReader& in, JobOutput& output);

/// A path keeps its bytes, also when they are no UTF-8.
std::string readPathField(ByteReader& in, std::size_t size);
