#pragma once

#include <optional>
#include <string>

#include "imagefiles/tags/iptc_block.h"
#include "platform/files/file_stamp.h"

// The caption data inside picture files. Any thread may read and write them.

/// This also works for JPEG and TIFF files whose pixels the program can't read. Throws `WorkFailed` when the
/// file can't be read, which is no answer about its data.
CblIptcBlock readFileIptc(const std::string& path);

/// Tells whether this is a kind of file that takes such data. Throws `WorkFailed` when it can't be read.
bool takesIptc(const std::string& path);

/// Replaces the file by one with this block, and with its caption as the image description. All else stays,
/// its time but for a microsecond, and the pixels are never coded again. The answer is false for a kind of
/// file that takes no data. Throws `WorkFailed`, and then the file is as it was; old data that can't be read
/// to their end are a reason, and a file that isn't as `readAs` says. The disk is sure to have it after
/// `syncFolderOf`, which one call does for many files.
bool writeIptcIntoFile(const CblIptcBlock& block, const std::string& path,
                       const std::optional<FileStamp>& readAs = {});
