#pragma once

#include <string>

#include "imaging/geometry/orientation.h"
#include "platform/outcome.h"

// Turning a JPEG picture loses nothing. Its blocks are moved, the Orientation tag becomes 1, and the EXIF
// sizes and the embedded thumbnails follow. Where that would drop anything (blocks that are cut by an edge,
// damaged data, bytes behind the picture), only the Orientation tag is set, or added.
//
// `shown` says how the stored pixels are to look from now on. It includes the file's own orientation.

/// Replaces the file in one step. After a failure it is as it was; the reason doesn't name it. Its time of
/// change moves on by only a microsecond, so that caches notice and an order by date stays.
Outcome transformJpegFileLossless(const std::string& path, const PreviewOrientation& shown);
/// The same by the Orientation tag alone: what was made for the pixels as they are still fits them.
Outcome turnJpegFileByTag(const std::string& path, const PreviewOrientation& shown);
