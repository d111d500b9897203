#pragma once

#include <vector>

#include "interfaces/hot_folder_window.h"
#include "platform/outcome.h"
#include "settings/stores/record_store.h"

/// The list is empty when the user has none, or its file holds something else.
std::vector<HotFolderRecord> loadHotFolderJobs();
Outcome saveHotFolderJobs(const std::vector<HotFolderRecord>& entries);

/// The settings sets of the application store; a description names the set's filter.
std::vector<HotFolderChoiceEntry> listSettingsChoices(const TaggedRecordFile& appStore);
