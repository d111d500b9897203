#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/files/stream.h"

/// What the start of a JPEG picture says about its pixels.
struct JpegHeader {
  int width = 0, height = 0;
  int channels = 0;  ///< 1 grey, 3 red, green, blue, 4 cyan, magenta, yellow, black
  int depth = 8;     ///< bits per sample: 8 or 12
};

/// A part of a stream that is built like a TIFF file and holds tags.
struct TagBlock {
  std::int64_t position = 0, length = 0;
};

/// What stands in front of the pixels.
struct JpegMetadata {
  JpegHeader header;
  /// Pixels per inch by the JFIF segment; nothing when it states only the shape of a pixel, or is missing.
  std::optional<int> resolution;
  TagBlock exif, printIm;  ///< the second one is for printers; position 0 = not there
  std::vector<std::byte> profile;
  std::vector<std::byte> imageResources;
};

/// `start` is where the JPEG data begin in the stream. Throws `DataError` when no JPEG picture of a known
/// kind stands there.
JpegMetadata readJpegMetadata(CblFileStream& stream, std::int64_t start = 0);
