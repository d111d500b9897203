#pragma once

#include <array>
#include <string>

#include "batch/job_list.h"

/// An entry's line in the list has its title, its filter, its size, and its resolution with its megabytes.
std::array<std::string, 4> entryLineTexts(const JobEntry& entry, const PreferencesRecord& preferences);
/// The type of a job's files, with its options.
std::string outputFormatText(const JobOutput& output);
