#pragma once

#include <cstddef>
#include <vector>

#include "imaging/geometry/orientation.h"

// What becomes of the segments in front of a JPEG picture when it is turned. Each function changes the
// contents of one segment and leaves every other byte where it is, since maker notes rely on their
// positions. All throw `DataError` when the contents are damaged or the result doesn't fit a segment.

using SegmentBytes = std::vector<std::byte>;

/// An EXIF segment that holds nothing but the orientation.
SegmentBytes newExifSegment(int code);
void setExifOrientation(SegmentBytes& exif, int code);
/// The orientation becomes 1, and sizes and thumbnail follow the pixels.
void turnExifSegment(SegmentBytes& exif, const OrientationEntry& steps);
/// Turns the thumbnails among the image resources.
void turnResourceSegment(SegmentBytes& resources, const OrientationEntry& steps);
/// Editors repeat the orientation in their XMP segment.
void setXmpOrientation(SegmentBytes& xmp, int code);
