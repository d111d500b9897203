#pragma once

#include <span>
#include <string>

#include "interfaces/hot_folder.h"
#include "platform/outcome.h"

/// Tells the user what is wrong with an entry, and names it.
WorkFailed entryFailure(const HotFolderRecord& entry, const std::string& reason);

/// Throws `WorkFailed` when these folders must not be watched: files would have nowhere to go, or would come
/// back to where they have been. One entry may well feed another. Folders are compared through links. An
/// input folder may be missing, since it is waited for.
void checkHotFolders(std::span<const HotFolderRecord> entries);
