#pragma once

#include <string>

#include "imagefiles/image_reader.h"

// Tells the user why a picture can't be read. All throw `WorkFailed` with the file's name and the reason.

/// Tells why no reader takes a file: it is missing, closed to this user, or of another kind.
[[noreturn]] void failToOpen(const std::string& path);
/// Tells that a file is no longer the picture that was opened.
[[noreturn]] void failAsChanged(const std::string& path);
/// Returns when the reader has done its work. A cancelled one throws `WorkCancelled`.
void checkReaderResult(ReaderResult result, CblImageReader& reader);
