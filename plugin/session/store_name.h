#pragma once

#include <string>

class Session;
class TaggedRecordFile;

/// What a picture's store and caches are named after: its file name, with a mark of its path when another
/// picture has that name already. Cameras give the same names again and again.
std::string storeNameOf(const TaggedRecordFile& appStore, const std::string& path);
/// Gives the name of the store of the open picture.
std::string storeNameOf(const Session& session);
