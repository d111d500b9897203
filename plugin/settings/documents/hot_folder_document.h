#pragma once

#include <vector>

#include "interfaces/hot_folder.h"
#include "settings/documents/xml_document.h"

XmlDocument putHotFolders(std::vector<HotFolderRecord> hotFolders);
/// Gives at most 100, and none when the document holds something else.
std::vector<HotFolderRecord> getHotFolders(const XmlDocument& document);
